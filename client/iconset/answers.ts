import { isRecord } from '@/lib/utils/records';

/** The service's answer to a call for icon sets; a refusal becomes an error in its words. */
export async function readIconSetAnswer(response: Response): Promise<Readonly<Record<string, unknown>>> {
  const read: unknown = await response.json().catch(() => null);
  const answer = isRecord(read) ? read : {};
  if (!response.ok) throw new Error(describeRefusal(response, answer));
  return answer;
}

export function describeRefusal({ status }: Response, { message, error }: Readonly<Record<string, unknown>>): string {
  return String(message || error || `HTTP ${status}`);
}
