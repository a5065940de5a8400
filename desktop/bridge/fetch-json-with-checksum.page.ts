/** Sends JSON with a timestamp and a checksum, with which the service detects damaged bodies. */
import { hashText } from '@/lib/utils/hash-text';
import { type UniversalFetchOptions, universalFetch } from './universal-fetch.page';

export interface ChecksumFetchOptions extends Omit<UniversalFetchOptions, 'body' | 'headers'> {
  /** Strings are sent as they are, anything else as JSON. */
  readonly body?: unknown;
  readonly headers?: Readonly<Record<string, string>>;
}

export async function fetchJsonWithChecksum(
  input: RequestInfo | URL,
  { body, headers = {}, ...options }: ChecksumFetchOptions,
): Promise<Response> {
  const text = typeof body === 'string' ? body : (JSON.stringify(body ?? undefined) ?? '');
  const given = new Set(Object.keys(headers).map((name) => name.toLowerCase()));
  const own = Object.entries({
    ...(text && { 'Content-Type': 'application/json' }),
    'X-Request-Timestamp': String(Date.now()),
    'X-Request-Checksum': await hashText(text),
  }).filter(([name]) => !given.has(name.toLowerCase()));
  return universalFetch(input, {
    ...options,
    body: text || undefined,
    headers: { ...Object.fromEntries(own), ...headers },
  });
}
