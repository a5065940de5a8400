import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { isRecord } from '@/lib/utils/records';
import { readRefusal } from '@/lib/utils/refusal';

interface AccountRequest {
  readonly method?: 'GET' | 'POST' | 'DELETE';
  readonly body?: object;
  readonly signal?: AbortSignal;
  /** Shown to the user when the service refuses without a reason. */
  readonly failure: string;
}

/**
 * Resolves to the response's fields, or to null when it can't be parsed. When the service refuses, rejects with its
 * message, and with the HTTP status as the cause.
 */
export async function requestAccount(
  path: string,
  { method = 'GET', body, signal, failure }: AccountRequest,
): Promise<Readonly<Record<string, unknown>> | null> {
  const response = await universalFetch(path, {
    method,
    headers: { Accept: 'application/json', ...(body && { 'Content-Type': 'application/json' }) },
    body: body && JSON.stringify(body),
    signal,
  });
  const data: unknown = await response.json().catch(() => null);
  const fields = isRecord(data) ? data : null;
  if (!response.ok) throw new Error((fields && readRefusal(fields)) || failure, { cause: response.status });
  return fields;
}
