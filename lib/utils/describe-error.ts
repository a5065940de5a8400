export function describeError(value: unknown): string {
  if (value instanceof Error) return value.message;
  if (typeof value === 'string') return value;
  return 'An unknown error occurred';
}

/** The messages of the host and of browsers for a lost connection. */
const CONNECTION_LOSSES: readonly string[] = [
  'fetch failed',
  'terminated', // in the middle of a response
  'Failed to fetch',
  'network error', // in the middle of a response
  'Load failed',
  'NetworkError when attempting to fetch resource.',
];

/** Whether a request got no response, or only a part of it. */
export const isConnectionLoss = (value: unknown): boolean => CONNECTION_LOSSES.includes(describeError(value));

export interface ServiceFailureTexts {
  /** For a request without a response. */
  readonly network: string;
  /** For an unreadable response, such as the web page of a gateway. */
  readonly serverError: string;
}

/** Describes a failed request to the service by the service's own reason, or else by one of the given texts. */
export function describeServiceFailure(error: unknown, { network, serverError }: ServiceFailureTexts): string {
  if (isConnectionLoss(error)) return network;
  const text = describeError(error);
  // Some failures are only available as their stored message.
  const isUnreadable =
    error instanceof SyntaxError || /is not valid JSON$|end of JSON input$| in JSON at position /.test(text);
  return isUnreadable ? serverError : text || serverError;
}
