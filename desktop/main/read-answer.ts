// Reads what a server answers, but no longer than its signal allows. `fetch` alone can't promise that: Node 20 forgets
// the signal once the answer has begun and memory was cleaned up, and then waits for silent servers for five minutes.

/**
 * We ask for data and pictures only. A web page comes from a network that wants to be greeted first, as on trains: that is
 * no better than none.
 */
export function assertNoWebPage({ ok, headers }: Response): void {
  if (ok && headers.get('content-type')?.startsWith('text/html')) throw new TypeError('fetch failed');
}

/** The pieces as they come. Leaving the loop early ends the transfer. */
export async function* readPieces({ body }: Response, signal: AbortSignal): AsyncGenerator<Uint8Array> {
  if (!body) return;
  const reader = body.getReader();
  const end = () => {
    reader.cancel(signal.reason).catch(() => {}); // it has failed already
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

/** For answers whose greatest length is known. */
export async function readBytes(
  answer: Response,
  signal: AbortSignal,
  maxBytes: number,
  onPiece?: () => void,
): Promise<Buffer<ArrayBuffer>> {
  const pieces: Uint8Array[] = [];
  let size = 0;
  for await (const piece of readPieces(answer, signal)) {
    onPiece?.();
    size += piece.length;
    if (size > maxBytes) throw new Error('The answer is too long.');
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}

export const readText = async (answer: Response, signal: AbortSignal, maxBytes = 1_000_000): Promise<string> =>
  (await readBytes(answer, signal, maxBytes)).toString('utf8');
