// Reads why the service refused a request. Its responses give the reason in `error`, in `message`, or in both.
import { isRecord, nonEmptyText, toText } from './records';

type Fields = Readonly<Record<string, unknown>>;

/** The fields of a JSON response, or an empty record when the body can't be parsed. */
export async function readFields(response: Pick<Response, 'json'>): Promise<Fields> {
  const read: unknown = await response.json().catch(() => null);
  return isRecord(read) ? read : {};
}

/** The reason as the service gives it, preferably from `error`. */
export const readRefusal = ({ error, message }: Fields): string | undefined =>
  nonEmptyText(error) ?? nonEmptyText(message);

/** For responses whose `error` may be a code. The readable sentence is then in `message`. */
export const readRefusalSentence = ({ error, message }: Fields): string | undefined =>
  nonEmptyText(message) ?? nonEmptyText(error);

/** True when the request failed for lack of credits. */
export function isBalanceTooLow(status: number, { error }: Fields): boolean {
  const code = toText(error).trim().toLowerCase();
  return status === 402 || code === 'insufficient credits' || code === 'insufficient_credits';
}
