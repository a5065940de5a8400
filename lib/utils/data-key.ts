import { isRecord } from './records';

/** Returns the same text for equal plain data, whatever the order of its fields. */
export function toDataKey(value: unknown): string {
  return JSON.stringify(value, (_, part: unknown) =>
    isRecord(part) ? Object.fromEntries(Object.entries(part).sort(([a], [b]) => (a < b ? -1 : 1))) : part,
  );
}

export const isSameData = (a: unknown, b: unknown): boolean => a === b || toDataKey(a) === toDataKey(b);
