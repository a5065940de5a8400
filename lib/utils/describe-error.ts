/** The text that tells a user what a thrown value says. */
export function describeError(value: unknown): string {
  if (value instanceof Error) return value.message;
  if (typeof value === 'string') return value;
  return 'An unknown error occurred';
}

/** Whether a request to the service got no answer at all. That is how the host says it. */
export const isConnectionLoss = (value: unknown): boolean => describeError(value) === 'fetch failed';
