/** A valid image of one pixel, for tests in which its content doesn't matter. */
export const PIXEL = Uint8Array.from('GIF89a\x01\0\x01\0\0\0\0,\0\0\0\0\x01\0\x01\0\0\x02\x02D\x01\0;', (letter) =>
  letter.charCodeAt(0),
);
