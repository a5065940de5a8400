const URL_SAFE = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_';

/** Nine letters and digits, for ids that must be unique only within one record or page. */
export function createRandomToken(): string {
  return Array.from({ length: 9 }, () => Math.floor(Math.random() * 36).toString(36)).join('');
}

/** 21 URL-safe characters, globally unique. */
export function createUniqueId(): string {
  return Array.from(crypto.getRandomValues(new Uint8Array(21)), (byte) => URL_SAFE[byte & 63]).join('');
}
