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
  const end = () => {
    reader.cancel(signal.reason).catch(() => {}); // the transfer has already failed
  };
  signal.addEventListener('abort', end);
  try {
    for (;;) {
      signal.throwIfAborted();
      const { done, value } = await reader.read();
      signal.throwIfAborted();
      if (done) return;
      yield value;
    }
  } finally {
    signal.removeEventListener('abort', end);
    end();
  }
}

/** For responses with a known maximum length. */
export async function readBytes(
  answer: Response,
  signal: AbortSignal,
  maxBytes: number,
  onChunk?: () => void,
): Promise<Buffer<ArrayBuffer>> {
  const pieces: Uint8Array[] = [];
  let size = 0;
  for await (const piece of readChunks(answer, signal)) {
    onChunk?.();
    size += piece.length;
    if (size > maxBytes) throw new Error('The answer is too long.');
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}

export const readText = async (answer: Response, signal: AbortSignal, maxBytes = 1_000_000): Promise<string> =>
  (await readBytes(answer, signal, maxBytes)).toString('utf8');
