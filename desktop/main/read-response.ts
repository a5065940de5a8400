// Reads the body of a response until its signal aborts. `fetch` alone can't guarantee that: once the response has
// begun, Node 20 may lose the signal to garbage collection, and then waits five minutes for an unresponsive server.

/**
 * Treats a web page as a network failure. All our requests are for data and images, so a page comes from a captive
 * portal, such as those on trains.
 */
export function assertNoWebPage({ ok, headers }: Response): void {
  if (ok && headers.get('content-type')?.startsWith('text/html')) throw new TypeError('fetch failed');
}

/** Yields the chunks as they arrive. Leaving the loop early cancels the transfer. */
export async function* readChunks({ body }: Response, signal: AbortSignal): AsyncGenerator<Uint8Array> {
  if (!body) return;
  const reader = body.getReader();
  const cancel = () => {
    reader.cancel(signal.reason).catch(() => {}); // the transfer has already failed
  };
  signal.addEventListener('abort', cancel);
  try {
    for (;;) {
      signal.throwIfAborted();
      const { done, value } = await reader.read();
      signal.throwIfAborted();
      if (done) return;
      yield value;
    }
  } finally {
    signal.removeEventListener('abort', cancel);
    cancel();
  }
}

/** For responses with a known maximum length. */
export async function readBytes(
  response: Response,
  signal: AbortSignal,
  maxBytes: number,
  onChunk?: () => void,
): Promise<Buffer<ArrayBuffer>> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of readChunks(response, signal)) {
    onChunk?.();
    size += chunk.length;
    if (size > maxBytes) throw new Error('The response is too large.');
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

export const readText = async (response: Response, signal: AbortSignal, maxBytes = 1_000_000): Promise<string> =>
  (await readBytes(response, signal, maxBytes)).toString('utf8');
