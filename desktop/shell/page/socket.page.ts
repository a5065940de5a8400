// Holds a page's socket to the host. Should it break, a new one takes its place.
import { Decoder, encode } from './codec';
import { type FrameFromPage, type FrameToPage, PAGE_ORIGIN, SOCKET_PATH } from './protocol';

export interface PageSocket {
  send(frame: FrameFromPage): void;
}

interface SocketListeners {
  readonly onFrame: (frame: FrameToPage) => void;
  /** What was sent before gets no answer any more. */
  readonly onBroken: () => void;
}

const RETRY_MS = 250;

/** Sockets don't take memory that workers share. */
const isSendable = (bytes: Uint8Array): bytes is Uint8Array<ArrayBuffer> => bytes.buffer instanceof ArrayBuffer;

export function openSocket(ticket: string, { onFrame, onBroken }: SocketListeners): PageSocket {
  let unsent: Uint8Array<ArrayBuffer>[] = [];
  let socket = connect();

  function connect(): WebSocket {
    const next = new WebSocket(`${PAGE_ORIGIN.replace('http', 'ws')}${SOCKET_PATH}?${ticket}`);
    const decoder = new Decoder<FrameToPage>();
    next.binaryType = 'arraybuffer';
    next.addEventListener('open', () => {
      for (const message of unsent) next.send(message);
      unsent = [];
    });
    next.addEventListener('message', (event) => {
      const frame = decoder.push(new Uint8Array(event.data));
      if (frame) onFrame(frame);
    });
    next.addEventListener('close', () => {
      unsent = [];
      onBroken();
      setTimeout(() => {
        socket = connect();
      }, RETRY_MS);
    });
    return next;
  }

  return {
    send(frame) {
      for (const message of encode(frame)) {
        if (socket.readyState !== WebSocket.OPEN)
          unsent.push(message.slice()); // the caller may change its bytes
        else socket.send(isSendable(message) ? message : message.slice());
      }
    },
  };
}
