export const INTERRUPTED = 'The response was interrupted. Please try again.';

/** Yields the data of each event in a streamed response. Leaving the loop early cancels the stream. */
export async function* readAgentEventStream(response: Response, signal: AbortSignal): AsyncGenerator<string> {
  if (!response.body) throw new Error('No response body');
  const reader = response.body.getReader();
  const cancel = () => {
    reader.cancel().catch(() => {}); // the stream ends even if cancelling fails
  };
  signal.addEventListener('abort', cancel, { once: true });
  try {
    const decoder = new TextDecoder();
    let data: string[] = [];
    let buffer = '';
    let isDone = false;
    while (!isDone) {
      signal.throwIfAborted();
      const chunk = await reader.read().catch((cause) => {
        signal.throwIfAborted();
        throw new Error(INTERRUPTED, { cause });
      });
      signal.throwIfAborted();
      isDone = chunk.done;
      buffer += chunk.done ? decoder.decode() : decoder.decode(chunk.value, { stream: true });
      const lines = buffer.split(/\r?\n/);
      buffer = isDone ? '' : (lines.pop() ?? '');
      for (const line of lines) {
        if (line.startsWith('data:')) {
          data.push(line.slice(line[5] === ' ' ? 6 : 5));
        } else if (line === '' && data.length > 0) {
          const event = data.join('\n');
          data = [];
          yield event;
        }
      }
    }
    if (data.length > 0) yield data.join('\n');
  } finally {
    signal.removeEventListener('abort', cancel);
    cancel();
  }
}
