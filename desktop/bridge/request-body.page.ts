/** Converts a `fetch` body to plain data that can cross the bridge. */
import type { Bytes } from '@/desktop/shared/data';
import type { RemoteApiFormField, RemoteApiRequestBody } from '@/desktop/shared/remote-api';

export async function encodeBody(body: BodyInit | null | undefined): Promise<RemoteApiRequestBody> {
  // An empty string is falsy too, so it is sent as `empty` and not as a text of length 0.
  if (!body) return { kind: 'empty' };
  if (body instanceof FormData) return { kind: 'formData', fields: await Promise.all([...body].map(encodeField)) };
  if (body instanceof Blob) {
    const data = await readBytes(body);
    // Leaves `contentType` out when the blob has no type, so that the key doesn't exist with the
    // value undefined.
    return body.type ? { kind: 'binary', data, contentType: body.type } : { kind: 'binary', data };
  }
  if (body instanceof ArrayBuffer) return { kind: 'binary', data: new Uint8Array(body.slice()) };
  if (ArrayBuffer.isView(body)) {
    // Copies only the bytes that the view covers. For `subarray(1, 2)` of the bytes 1, 2, 3 the
    // result is the single byte 2, not the whole buffer.
    return { kind: 'binary', data: new Uint8Array(body.buffer, body.byteOffset, body.byteLength).slice() };
  }
  // `URLSearchParams` end here as well: `{ a: '1 2' }` becomes "a=1+2".
  return { kind: 'text', text: String(body) };
}

async function encodeField([name, value]: [string, FormDataEntryValue]): Promise<RemoteApiFormField> {
  if (typeof value === 'string') return { kind: 'text', name, value };
  return {
    kind: 'file',
    name,
    fileName: value.name || 'upload.bin',
    mimeType: value.type || 'application/octet-stream',
    data: await readBytes(value),
  };
}

async function readBytes(blob: Blob): Promise<Bytes> {
  return new Uint8Array(await blob.arrayBuffer());
}
