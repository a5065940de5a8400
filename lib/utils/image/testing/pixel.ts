/** A real image of one pixel, for tests that care for its way and not for its looks. */
export const PIXEL = Uint8Array.from('GIF89a\x01\0\x01\0\0\0\0,\0\0\0\0\x01\0\x01\0\0\x02\x02D\x01\0;', (letter) =>
  letter.charCodeAt(0),
);
