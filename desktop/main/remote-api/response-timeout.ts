// Timeouts for the service's responses to pages. If the service accepts a request but never responds, the page must
// get an error, so that it can offer a retry.
import type { RemoteApiRequest, RemoteApiRequestBody } from '@/desktop/shared/remote-api';
import { readBytes } from '../read-response';

const READ_TIMEOUT_MS = 20_000;
/** Between two chunks of a response. */
const STALL_TIMEOUT_MS = 20_000;
/** The service only queues the job before it responds. Without a response, the order is repeated under the same id. */
const QUEUE_TIMEOUT_MS = 30_000;
/** The service may do the work before it responds, even run models. */
const WRITE_TIMEOUT_MS = 60_000;
/** The speed of an upload on a slow connection, shared with a second upload. */
const BYTES_PER_MS = 10;

export function getResponseTimeout({ url, method = 'GET', body }: RemoteApiRequest): number {
  if (method === 'GET') return READ_TIMEOUT_MS;
  const workMs = /queue$/.test(url) ? QUEUE_TIMEOUT_MS : WRITE_TIMEOUT_MS;
  return workMs + Math.ceil(measureBody(body) / BYTES_PER_MS);
}

function measureBody(body: RemoteApiRequestBody | undefined): number {
  switch (body?.kind) {
    case 'text':
      return body.text.length;
    case 'binary':
      return body.data.byteLength;
    case 'formData':
      return body.fields.reduce((sum, field) => sum + (field.kind === 'text' ? 0 : field.data.byteLength), 0);
    default:
      return 0;
  }
}

/** Fails like a request without a network if no response begins in time. Use `readWithTimeout` for the body. */
export async function fetchWithTimeout(url: string, init: RequestInit, timeoutMs: number): Promise<Response> {
  const controller = new AbortController();
  const timer = setTimeout(() => controller.abort(), timeoutMs);
  try {
    return await fetch(url, { ...init, signal: controller.signal });
  } catch (error) {
    if (controller.signal.aborted) throw new TypeError('fetch failed', { cause: error });
    throw error;
  } finally {
    clearTimeout(timer);
  }
}

/** The transfer may take as long as it needs, but fails like one without a network if it stalls or is cut off. */
export async function readWithTimeout(response: Response, maxBytes: number): Promise<Buffer<ArrayBuffer>> {
  const stall = new AbortController();
  const timer = setTimeout(() => stall.abort(new TypeError('fetch failed')), STALL_TIMEOUT_MS);
  try {
    return await readBytes(response, stall.signal, maxBytes, () => timer.refresh());
  } catch (error) {
    // Node's own message is "terminated".
    throw error instanceof TypeError ? new TypeError('fetch failed', { cause: error }) : error;
  } finally {
    clearTimeout(timer);
  }
}
