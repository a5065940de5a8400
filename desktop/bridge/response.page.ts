/** Statuses for which `Response` accepts no body, not even an empty one. */
const STATUSES_WITHOUT_BODY = new Set([101, 103, 204, 205, 304]);

interface ResponseHead {
  readonly status: number;
  readonly statusText: string;
  readonly headers: Readonly<Record<string, string>>;
}

export function toResponse({ status, statusText, headers }: ResponseHead, body: BodyInit): Response {
  return new Response(STATUSES_WITHOUT_BODY.has(status) ? null : body, { status, statusText, headers });
}
