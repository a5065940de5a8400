// The page's end of the bridge: calls, messages and events over one socket to the host.
import { Packr } from 'msgpackr';
import { type FrameFromPage, type FrameToPage, PAGE_ORIGIN, type ShellSettings, SOCKET_PATH } from './protocol';

export interface PageTransport {
  /** Rejects with exactly the message that the host's handler threw. */
  call(channel: string, message?: unknown): Promise<unknown>;
  /** Never answered, never fails. */
  send(channel: string, message?: unknown): void;
  /** Returns a function that removes this one registration. */
  on(channel: string, listener: (payload: unknown) => void): () => void;
}

interface Waiting {
  readonly resolve: (result: unknown) => void;
  readonly reject: (error: Error) => void;
}

declare const shellSettings: ShellSettings;

/** False in frames within a page, on foreign pages, and outside the application. */
export function runsInApplicationPage(): boolean {
  return typeof shellSettings !== 'undefined' && window === window.top && location.origin === PAGE_ORIGIN;
}

/** Call once, and only where `runsInApplicationPage` says yes. */
export function connectTransport(): PageTransport {
  const codec = new Packr({ structuredClone: true });
  const waiting = new Map<number, Waiting>();
  const listeners = new Map<string, Set<{ readonly listener: (payload: unknown) => void }>>();
  let lastId = 0;

  const socket = new WebSocket(`${PAGE_ORIGIN.replace('http', 'ws')}${SOCKET_PATH}?${shellSettings.ticket}`);
  socket.binaryType = 'arraybuffer';
  const opened = new Promise((resolve) => socket.addEventListener('open', resolve, { once: true }));

  const transmit = (frame: FrameFromPage) => {
    const bytes = codec.pack(frame); // at once: the caller may change the message afterwards
    if (socket.readyState === WebSocket.CONNECTING) opened.then(() => socket.send(bytes));
    else socket.send(bytes);
  };

  const settle = (id: number): Waiting | undefined => {
    const call = waiting.get(id);
    waiting.delete(id);
    return call;
  };

  const receive = (frame: FrameToPage) => {
    switch (frame.kind) {
      case 'result':
        return settle(frame.id)?.resolve(frame.result);
      case 'error':
        return settle(frame.id)?.reject(new Error(frame.message));
      case 'event':
        for (const { listener } of [...(listeners.get(frame.channel) ?? [])]) listener(frame.payload);
    }
  };

  socket.addEventListener('message', (event) => receive(codec.unpack(new Uint8Array(event.data))));
  socket.addEventListener('close', () => {
    for (const { reject } of waiting.values()) reject(new Error('The connection to Glimbra has ended.'));
    waiting.clear();
  });

  return {
    call: (channel, message) =>
      new Promise((resolve, reject) => {
        const id = ++lastId;
        transmit({ kind: 'call', id, channel, message });
        waiting.set(id, { resolve, reject });
      }),
    send: (channel, message) => transmit({ kind: 'send', channel, message }),
    on: (channel, listener) => {
      const registration = { listener };
      const registrations = listeners.get(channel) ?? new Set();
      listeners.set(channel, registrations.add(registration));
      return () => {
        registrations.delete(registration);
      };
    },
  };
}
