import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { isRecord } from '@/lib/utils/records';
import { readRefusal } from '@/lib/utils/refusal';

interface AccountRequest {
  readonly method?: 'GET' | 'POST' | 'DELETE';
  readonly body?: object;
  readonly signal?: AbortSignal;
  /** What the user is told when the service refuses without a reason. */
  readonly failure: string;
}

/**
 * Gives the answer's fields, null when it can't be read. Rejects with the service's own words when it refuses; the cause
 * is then the status.
 */
export async function requestAccount(
  path: string,
  { method = 'GET', body, signal, failure }: AccountRequest,
): Promise<Readonly<Record<string, unknown>> | null> {
  const response = await universalFetch(path, {
    method,
    headers: { Accept: 'application/json', ...(method !== 'GET' && { 'Content-Type': 'application/json' }) },
    body: body && JSON.stringify(body),
    signal,
  });
  const answer: unknown = await response.json().catch(() => null);
  const fields = isRecord(answer) ? answer : null;
  if (!response.ok) throw new Error((fields && readRefusal(fields)) || failure, { cause: response.status });
  return fields;
}
