// The errors by which handlers refuse a request. They must be thrown before anything has changed.

export class Refusal extends Error {
  constructor(
    readonly status: number,
    /** Shown to the user. Also sent as `error`, unless `fields` has an `error` of its own. */
    message: string,
    readonly fields: Readonly<Record<string, unknown>> = {},
    readonly headers: Readonly<Record<string, string>> = {},
  ) {
    super(message);
  }

  get body(): object {
    return { error: this.message, message: this.message, ...this.fields };
  }
}

export const badRequest = (message: string): Refusal => new Refusal(400, message);

export const notFound = (message = 'Not found'): Refusal => new Refusal(404, message);

export const conflict = (message: string): Refusal => new Refusal(409, message);

export const unauthorized = (headers?: Refusal['headers']): Refusal =>
  new Refusal(401, 'Please sign in.', { error: 'Unauthorized' }, headers);

export const revokedDevice = (): Refusal =>
  new Refusal(
    401,
    'This Desktop device is no longer authorized.',
    { error: 'desktop_device_revoked' },
    { 'x-glimbra-desktop-auth': 'revoked' },
  );
