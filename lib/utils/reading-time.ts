const PER_BYTE_MS = 100;

/**
 * Milliseconds until a notice may go. People with dyslexia read ten letters a second. Chinese, Japanese and Korean
 * letters hold more, and have more bytes.
 */
export const getReadingTime = (text: string, atLeast: number): number =>
  Math.max(atLeast, new TextEncoder().encode(text).length * PER_BYTE_MS);
