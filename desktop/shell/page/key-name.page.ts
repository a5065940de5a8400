/**
 * What shortcuts call a key: its letter in lower case, or else its `key`. A French A lies where others have Q, a Russian
 * keyboard has no Latin letters, and Option writes signs on macOS. The engine's own shortcuts go by `keyCode`, which
 * has the letter in each case.
 */
export function getKeyName({ key, keyCode }: Pick<KeyboardEvent, 'key' | 'keyCode'>): string {
  const letter = String.fromCharCode(keyCode);
  return /[A-Z]/.test(letter) ? letter.toLowerCase() : key;
}
