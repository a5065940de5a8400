// The page's end of the bridge: calls, messages and events over one socket to the host.
import { reportKeys } from './keys.page';
import { askBeforeLeaving } from './leaving.page';
import { offerMenuBar } from './menu-bar.page';
import { reloadOnMissingFiles } from './missing-files.page';
import { refuseNewWindows } from './new-window.page';
import { type FrameToPage, PAGE_ORIGIN, type ShellSettings } from './protocol';
import { openSocket } from './socket.page';
import { offerTextMenu } from './text-menu.page';
import { reportWindow } from './window.page';

export interface PageTransport {
  /** Rejects with exactly the message that the host's handler threw. */
  call(channel: string, message?: unknown): Promise<unknown>;
  /** Sends a message that gets no response. Never fails. */
  send(channel: string, message?: unknown): void;
  /** Returns a function that removes this one registration. */
  on(channel: string, listener: (payload: unknown) => void): () => void;
}

interface PendingCall {
  readonly resolve: (result: unknown) => void;
  readonly reject: (error: Error) => void;
}

declare const shellSettings: ShellSettings;

/** False in frames within a page, on foreign pages, and outside the application. */
export function runsInApplicationPage(): boolean {
  return typeof shellSettings !== 'undefined' && window === window.top && location.origin === PAGE_ORIGIN;
}

/** Call it once, and only if `runsInApplicationPage` returns true. */
export function connectTransport(): PageTransport {
  const pendingCalls = new Map<number, PendingCall>();
  const listeners = new Map<string, Set<{ readonly listener: (payload: unknown) => void }>>();
  let lastId = 0;

  const takePendingCall = (id: number): PendingCall | undefined => {
    const call = pendingCalls.get(id);
    pendingCalls.delete(id);
    return call;
  };

  const onFrame = (frame: FrameToPage) => {
    switch (frame.kind) {
      case 'result':
        return takePendingCall(frame.id)?.resolve(frame.result);
      case 'error':
        return takePendingCall(frame.id)?.reject(new Error(frame.message));
      case 'event':
        for (const { listener } of [...(listeners.get(frame.channel) ?? [])]) listener(frame.payload);
        return;
      case 'wanted-keys':
        return keys.setWantedKeys(frame.keys);
      case 'menu':
        return menuBar?.open(frame.menus);
    }
  };

  const onBroken = () => {
    for (const { reject } of pendingCalls.values()) reject(new Error('The connection to Glimbra was interrupted.'));
    pendingCalls.clear();
  };

  const socket = openSocket(shellSettings.ticket, { onFrame, onBroken });
  const menuBar = shellSettings.hasMenuBar ? offerMenuBar(socket) : null; // first: it takes all keys while open
  const keys = reportKeys(shellSettings);
  askBeforeLeaving(shellSettings);
  reloadOnMissingFiles();
  refuseNewWindows(socket);
  reportWindow(socket);
  offerTextMenu(socket);

  return {
    call: (channel, message) =>
      new Promise((resolve, reject) => {
        const id = ++lastId;
        socket.send({ kind: 'call', id, channel, message });
        pendingCalls.set(id, { resolve, reject });
      }),
    send: (channel, message) => socket.send({ kind: 'send', channel, message }),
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
