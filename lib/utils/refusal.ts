// Why the service didn't do as asked: its answer says so in `error`, in `message`, or in both.
import { filledText, isRecord, toText } from './records';

type Fields = Readonly<Record<string, unknown>>;

/** What an answer holds; nothing when it can't be read. */
export async function readFields(answer: Pick<Response, 'json'>): Promise<Fields> {
  const read: unknown = await answer.json().catch(() => null);
  return isRecord(read) ? read : {};
}

/** The reason in the service's own words. */
export const readRefusal = ({ error, message }: Fields): string | undefined => filledText(error) ?? filledText(message);

/** The same for answers whose `error` may be a code: what people can read stands in `message` then. */
export const readRefusalSentence = ({ error, message }: Fields): string | undefined =>
  filledText(message) ?? filledText(error);

/** Whether the user has to buy credits first. */
export function isBalanceTooLow(status: number, { error }: Fields): boolean {
  const code = toText(error).trim().toLowerCase();
  return status === 402 || code === 'insufficient credits' || code === 'insufficient_credits';
}
