export type WebAnswer = Readonly<Record<string, unknown>>;

/** Responses have no flag for failures: agents recognise them by `error`. */
export const webFailure = (error: string, message: string, more: object = {}): WebAnswer => ({
  error,
  message,
  ...more,
});
