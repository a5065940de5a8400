/** Both ends are inclusive. */
export interface ByteRange {
  readonly start: number;
  readonly end: number;
}

/** Returns null when the whole file is requested. Multiple ranges count as invalid. */
export function parseByteRange(rangeHeader: string | null, size: number): ByteRange | 'invalid' | null {
  if (rangeHeader === null) return null;
  const [, first = '', last = ''] = /^bytes=(\d*)-(\d*)$/.exec(rangeHeader.trim()) ?? [];
  if (first === '') return parseSuffix(last, size);
  const start = Number(first);
  const end = last === '' ? size - 1 : Number(last);
  return end < start || start >= size ? 'invalid' : { start, end: Math.min(end, size - 1) };
}

/** The range of the last `length` bytes. */
function parseSuffix(length: string, size: number): ByteRange | 'invalid' {
  const isEmpty = Number(length) === 0 || size === 0;
  return isEmpty ? 'invalid' : { start: Math.max(0, size - Number(length)), end: size - 1 };
}
