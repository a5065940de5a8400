/** The text that tells a user what a thrown value says. */
export function describeError(value: unknown): string {
  if (value instanceof Error) return value.message;
  if (typeof value === 'string') return value;
  return 'An unknown error occurred';
}

/** How the host says it, and how browsers do. */
const CONNECTION_LOSSES: readonly string[] = [
  'fetch failed',
  'Failed to fetch',
  'Load failed',
  'NetworkError when attempting to fetch resource.',
];

/** Whether a request to the service got no answer at all. */
export const isConnectionLoss = (value: unknown): boolean => CONNECTION_LOSSES.includes(describeError(value));
