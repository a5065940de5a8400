/** Entries of web storage that each user of this device has for themselves. */
import { getSessionUserId } from './session';

const toKey = (name: string, userId: string | null) => (userId ? `${name}:${userId}` : name);

/** A guest's goes along into the account that they sign in to. */
export function readUserEntry(name: string): string | null {
  const userId = getSessionUserId();
  const own = localStorage.getItem(toKey(name, userId));
  if (own !== null || !userId) return own;
  const ofGuest = localStorage.getItem(name);
  if (ofGuest === null) return null;
  writeUserEntry(name, ofGuest);
  localStorage.removeItem(name);
  return ofGuest;
}

export function writeUserEntry(name: string, value: string): void {
  localStorage.setItem(toKey(name, getSessionUserId()), value);
}
