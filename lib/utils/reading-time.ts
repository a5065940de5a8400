const MS_PER_BYTE = 100;

/**
 * Milliseconds for which a notice must stay visible. People with dyslexia read about ten letters a second. Bytes are
 * counted rather than letters because a Chinese, Japanese or Korean character carries more meaning and has more bytes.
 */
export const getReadingTime = (text: string, minMs: number): number =>
  Math.max(minMs, new TextEncoder().encode(text).length * MS_PER_BYTE);
