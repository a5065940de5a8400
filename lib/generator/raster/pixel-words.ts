/** The pixels as little-endian RGBA words, over the same memory. */
export function readWords({ data }: ImageData): Uint32Array {
  return new Uint32Array(data.buffer, data.byteOffset, data.length / 4);
}
