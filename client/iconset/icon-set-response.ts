import { readFields, readRefusalSentence } from '@/lib/utils/refusal';
import { AiQueueRefusal } from '../ai/queue-job';

/** Reads the service's response to an icon-set request. Throws the service's own message when it refuses. */
export async function readIconSetAnswer(response: Response): Promise<Readonly<Record<string, unknown>>> {
  const body = await readFields(response);
  if (!response.ok) throw new Error(describeRefusal(response, body));
  return body;
}

export const describeRefusal = (
  { status }: Pick<Response, 'status'>,
  body: Readonly<Record<string, unknown>>,
): string => readRefusalSentence(body) ?? `HTTP ${status}`;

export const toRefusal = (
  response: Pick<Response, 'status'>,
  body: Readonly<Record<string, unknown>>,
): AiQueueRefusal => new AiQueueRefusal(describeRefusal(response, body), response.status, body);
