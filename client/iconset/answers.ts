import { isRecord } from '@/lib/utils/records';

/** The service's answer to a call for icon sets; a refusal becomes an error in its words. */
export async function readIconSetAnswer(response: Response): Promise<Readonly<Record<string, unknown>>> {
  const read: unknown = await response.json().catch(() => null);
  const answer = isRecord(read) ? read : {};
  if (!response.ok) throw new Error(describeRefusal(response, answer));
  return answer;
}

export const describeRefusal = (
  { status }: Pick<Response, 'status'>,
  answer: Readonly<Record<string, unknown>>,
): string => readSentence(answer) ?? `HTTP ${status}`;

export const readSentence = ({ message, error }: Readonly<Record<string, unknown>>): string | null =>
  message || error ? String(message || error) : null;
