import { isRecord } from '@/lib/utils/records';

/** For messages that are stored whole: nothing must not replace what is there. */
export function assertRecord(message: unknown): asserts message is Record<string, unknown> {
  if (!isRecord(message)) throw new TypeError('The call needs a record.');
}
