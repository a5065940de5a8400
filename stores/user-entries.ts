/** Entries of web storage that each user of this device has for themselves. */
import { getSessionUserId } from './session';

const toKey = (name: string, userId: string | null) => (userId ? `${name}:${userId}` : name);

/** What a guest has stored goes along into the account that they sign in to, and stays for no other guest. */
export function readUserEntry(name: string): string | null {
  const own = localStorage.getItem(toKey(name, getSessionUserId()));
  const ofGuest = localStorage.getItem(name);
  if (getSessionUserId() && ofGuest !== null) writeUserEntry(name, own ?? ofGuest);
  return own ?? ofGuest;
}

export function writeUserEntry(name: string, value: string): void {
  const userId = getSessionUserId();
  localStorage.setItem(toKey(name, userId), value);
  if (userId) localStorage.removeItem(name);
}
