/** Entries of web storage that are kept separately for each user of this device. */
import { getSessionUserId } from './session';

const toKey = (name: string, userId: string | null) => (userId ? `${name}:${userId}` : name);

/** After a sign-in, a guest's entry becomes the user's, unless the user has one, and is removed for later guests. */
export function readUserEntry(name: string): string | null {
  const ownValue = localStorage.getItem(toKey(name, getSessionUserId()));
  const guestValue = localStorage.getItem(name);
  if (getSessionUserId() && guestValue !== null) writeUserEntry(name, ownValue ?? guestValue);
  return ownValue ?? guestValue;
}

export function writeUserEntry(name: string, value: string): void {
  const userId = getSessionUserId();
  localStorage.setItem(toKey(name, userId), value);
  if (userId) localStorage.removeItem(name);
}
