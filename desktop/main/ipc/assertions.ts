import type { Bytes } from '@/desktop/shared/data';
import { isRecord } from '@/lib/utils/records';

/** For messages that are stored whole: a missing one must not overwrite the stored record. */
export function assertRecord(message: unknown): asserts message is Record<string, unknown> {
  if (!isRecord(message)) throw new TypeError('The message must be an object.');
}

/** Other data would be written as text, or not at all. */
export function assertBytes(data: unknown): asserts data is Bytes {
  if (!(data instanceof Uint8Array)) throw new TypeError('The data must be a Uint8Array.');
}
