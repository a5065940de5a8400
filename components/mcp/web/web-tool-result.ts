export type WebToolResult = Readonly<Record<string, unknown>>;

/** Responses have no flag for failures: agents recognise them by `error`. */
export const webFailure = (error: string, message: string, more: object = {}): WebToolResult => ({
  error,
  message,
  ...more,
});
