import { withoutCookies } from './service-answer';

interface AgentChatGuard {
  /** Throws once the answer no longer belongs to who is signed in. */
  readonly assertCurrent: () => void;
  readonly onEnd: () => void;
}

/** Hands the answer on piece by piece, as long as it belongs to who is signed in. Any failure ends the remote request. */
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
    { highWaterMark: 0 }, // nothing is read ahead that a sign-out would leave over
  );
  return new Response(guarded, init);
}
