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

export interface ServiceFailureTexts {
  /** There was no answer. */
  readonly network: string;
  /** There was one without sense, such as the web page of a gateway. */
  readonly serverError: string;
}

/** What a user reads when the service didn't do as asked: our words, unless it has said why. */
export function describeServiceFailure(error: unknown, { network, serverError }: ServiceFailureTexts): string {
  if (isConnectionLoss(error)) return network;
  const text = describeError(error);
  // Some failures come as the text that was stored of them.
  const isUnreadable =
    error instanceof SyntaxError || /is not valid JSON$|end of JSON input$| in JSON at position /.test(text);
  return isUnreadable ? serverError : text || serverError;
}
