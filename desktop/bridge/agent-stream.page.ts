/** The agent's streamed response. The host keeps the stream open, and the page requests chunk after chunk. */
import type { DesktopBridge } from '@/desktop/shared/bridge';
import type { RemoteApiRequest } from '@/desktop/shared/remote-api';
import { toResponse } from './response.page';

export async function fetchAgentStream(
  api: DesktopBridge['api'],
  request: RemoteApiRequest,
  signal?: AbortSignal,
): Promise<Response> {
  const id = crypto.randomUUID();
  let isOpen = true;

  const end = () => {
    isOpen = false;
    signal?.removeEventListener('abort', cancel);
  };
  const cancel = () => {
    if (!isOpen) return;
    end();
    api.cancelStream(id).catch(() => {}); // if this fails, the stream has ended anyway
  };
  /** Cancels the stream and returns the error for the caller: after an abort, always the reason of the abort. */
  const fail = (error: unknown) => {
    cancel();
    return signal?.aborted ? signal.reason : error;
  };

  const readChunk = async (controller: ReadableStreamDefaultController<Uint8Array>) => {
    while (true) {
      signal?.throwIfAborted();
      const { done, data } = await api.readStream(id);
      signal?.throwIfAborted();
      if (!isOpen) return;
      if (done) {
        end();
        return controller.close();
      }
      // Without data the loop continues because the stream calls `pull` again only after a chunk was enqueued.
      if (data) return controller.enqueue(data);
    }
  };

  signal?.addEventListener('abort', cancel, { once: true });
  try {
    const head = await api.openStream(id, request);
    signal?.throwIfAborted();
    const body = new ReadableStream<Uint8Array>(
      {
        pull: (controller) =>
          readChunk(controller).catch((error) => {
            throw fail(error);
          }),
        cancel,
      },
      // Nothing is read ahead, so that no chunk is left over after an abort.
      { highWaterMark: 0 },
    );
    const response = toResponse(head, body);
    if (!response.body) cancel();
    return response;
  } catch (error) {
    throw fail(error);
  }
}
