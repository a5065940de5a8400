// Keeps the bytes of files that this page has created. Reading a Blob takes a round trip to the browser's own process,
// which adds up over the hundreds of images of an icon pack.

const bytesOfFiles = new WeakMap<Blob, Uint8Array<ArrayBuffer>>();

export function createFile(parts: readonly Uint8Array<ArrayBuffer>[], type: string): Blob {
  const bytes = parts.length === 1 && parts[0] ? parts[0] : joinBytes(parts);
  const file = new Blob([bytes], { type });
  bytesOfFiles.set(file, bytes);
  return file;
}

/** Returns the bytes of any file. They are shared: treat them as read-only. */
export async function readFile(file: Blob): Promise<Uint8Array<ArrayBuffer>> {
  return bytesOfFiles.get(file) ?? new Uint8Array(await file.arrayBuffer());
}

export function joinBytes(parts: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const joined = new Uint8Array(parts.reduce((sum, part) => sum + part.length, 0));
  let offset = 0;
  for (const part of parts) {
    joined.set(part, offset);
    offset += part.length;
  }
  return joined;
}
