/**
 * Returns the name of a key in shortcuts: its letter in lower case, or else its `key`. The letter is taken from
 * `keyCode`, as in the engine's own shortcuts. That works where A and Q are swapped (French), where there are no Latin
 * letters (Russian), and where Option changes the character (macOS).
 */
export function getKeyName({ key, keyCode }: Pick<KeyboardEvent, 'key' | 'keyCode'>): string {
  const letter = String.fromCharCode(keyCode);
  return /[A-Z]/.test(letter) ? letter.toLowerCase() : key;
}
