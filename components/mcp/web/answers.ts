export type WebAnswer = Readonly<Record<string, unknown>>;

/** There is no flag for failures: the agent reads `error`. */
export const webFailure = (error: string, message: string, more: object = {}): WebAnswer => ({
  error,
  message,
  ...more,
});
