const URL_SAFE = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_';

/** Nine letters and digits: ids of things that live in one record or page. */
export function createRandomToken(): string {
  return Array.from({ length: 9 }, () => Math.floor(Math.random() * 36).toString(36)).join('');
}

/** Unique everywhere: 21 characters that can stand in an address. */
export function createUniqueId(): string {
  return Array.from(crypto.getRandomValues(new Uint8Array(21)), (byte) => URL_SAFE[byte & 63]).join('');
}
