import type { RemoteApiRequest, RemoteApiResponse } from '@/desktop/shared/remote-api';
import { sha256Hex } from '@/lib/utils/hash-text';
import type { DesktopStore } from '../store/desktop-store';

/** Notes each upload in the store because the image may have reached the account even if no response arrived. */
export async function noteUpload(
  store: DesktopStore,
  request: RemoteApiRequest,
  send: () => Promise<RemoteApiResponse>,
): Promise<RemoteApiResponse> {
  const image = findImage(request);
  if (!image) return send();
  const hash = await sha256Hex(new Uint8Array(image));
  const namespace = request.expectedNamespace ?? store.getActiveNamespace();
  const start = store.beginUpload(hash, namespace);
  let isRefused = false;
  try {
    const response = await send();
    isRefused = response.status >= 400 && response.status < 500;
    return response;
  } finally {
    store.endUpload(hash, start, isRefused, namespace);
  }
}

/** Null for other requests, and for temporary uploads that only a job needs. */
function findImage({ method, url, body }: RemoteApiRequest): Uint8Array | null {
  if (method !== 'POST' || !/^\/api\/upload(\?|$)/.test(url) || body.kind !== 'formData') return null;
  const file = body.fields.find(({ name }) => name === 'file');
  const isTemporary = body.fields.some(({ name }) => name === 'temporary');
  return file?.kind === 'file' && !isTemporary ? file.data : null;
}
