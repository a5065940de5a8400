const HEADER = /^data:([^;,]*)(;base64)?,/;
const DEFAULT_TYPE = 'application/octet-stream';

/** Throws for data URLs with parameters other than "base64", such as a charset. */
export function dataUrlToBuffer(dataUrl: string): { readonly buffer: Buffer<ArrayBuffer>; readonly mimeType: string } {
  const header = HEADER.exec(dataUrl);
  if (!header) throw new Error('Invalid data URL');
  const payload = dataUrl.slice(header[0].length);
  return {
    buffer: header[2] ? Buffer.from(payload, 'base64') : Buffer.from(decodePercents(payload)),
    mimeType: header[1] || DEFAULT_TYPE,
  };
}

function decodePercents(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    throw new Error('Invalid data URL');
  }
}

export function bufferToDataUrl(bytes: Uint8Array, mimeType: string = DEFAULT_TYPE): string {
  const buffer = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  return `data:${mimeType};base64,${buffer.toString('base64')}`;
}
