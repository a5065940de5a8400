const PER_BYTE_MS = 100;

/**
 * Milliseconds for which a notice must stay visible. People with dyslexia read about ten letters a second. Bytes are
 * counted rather than letters because a Chinese, Japanese or Korean character carries more meaning and has more bytes.
 */
export const getReadingTime = (text: string, atLeast: number): number =>
  Math.max(atLeast, new TextEncoder().encode(text).length * PER_BYTE_MS);
