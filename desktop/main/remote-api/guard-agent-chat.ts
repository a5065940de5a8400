import { withoutCookies } from './service-response';

interface AgentChatGuard {
  /** Throws if the account has changed since the request. */
  readonly assertCurrent: () => void;
  readonly onEnd: () => void;
}

/** Passes the response on in chunks, as long as the account doesn't change. Any failure aborts the remote request. */
export function guardAgentChat(
  { status, statusText, headers, body }: Response,
  controller: AbortController,
  { assertCurrent, onEnd }: AgentChatGuard,
): Response {
  const init = { status, statusText, headers: withoutCookies(headers) };
  if (!body) {
    onEnd();
    return new Response(null, init);
  }
  const reader = body.getReader();
  const cancelReader = () => reader.cancel().catch(() => {}); // it ends either way
  controller.signal.addEventListener('abort', cancelReader, { once: true });
  const guarded = new ReadableStream<Uint8Array>(
    {
      async pull(stream) {
        try {
          assertCurrent();
          const { done, value } = await reader.read();
          assertCurrent();
          if (!done) return stream.enqueue(value);
          onEnd();
          stream.close();
        } catch (error) {
          controller.abort();
          throw error;
        }
      },
      cancel: () => controller.abort(),
    },
    { highWaterMark: 0 }, // no read-ahead: buffered chunks would outlast a sign-out
  );
  return new Response(guarded, init);
}
