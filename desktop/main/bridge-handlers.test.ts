import { describe, expect, expectTypeOf, test, vi } from 'vitest';
import type { McpToolResultMessage } from '@/desktop/shared/mcp';
import type { DesktopSyncJob } from '@/desktop/shared/sync';
import type { Messaging, Sender } from '@/desktop/shell/types';
import { type CallHandler, createHostBridge, sendToPage } from './bridge-handlers';

type Handler = (sender: Sender, message: unknown) => unknown;

function startBridge() {
  const handlers = new Map<string, Handler>();
  const register = (channel: string, handler: Handler) => {
    handlers.set(channel, handler);
    return () => handlers.delete(channel);
  };
  const messaging: Messaging = { handle: register, listen: register };
  // Handlers only pass the sender on.
  const sender = { page: { id: 7 } } as Sender;
  const onFailure = vi.fn();
  return {
    onFailure,
    bridge: createHostBridge(messaging, onFailure),
    receive: (channel: string, message: unknown) => handlers.get(channel)?.(sender, message),
  };
}

const job = { id: 'sync_1' } as DesktopSyncJob;

describe("the host's end of the bridge", () => {
  test('types the messages and results of handlers by their channel', () => {
    const { bridge } = startBridge();
    bridge.handle('desktop:sync:list-jobs', (message) => {
      expectTypeOf(message).toEqualTypeOf<{
        readonly status: string | undefined;
        readonly limit: number | undefined;
      }>();
      return [job];
    });
    bridge.handle('desktop:sync:delete-job', async ({ id, expectedNamespace, expectedPayload }) => {
      expectTypeOf(id).toEqualTypeOf<string>();
      expectTypeOf(expectedNamespace).toEqualTypeOf<string | undefined>();
      return { deleted: expectedPayload === undefined };
    });
    bridge.handle('desktop:api:stream-cancel', (id) => {
      expectTypeOf(id).toEqualTypeOf<string>();
    });
    bridge.handle('desktop:mcp:tool-result', (message) => {
      expectTypeOf(message).toEqualTypeOf<McpToolResultMessage>();
    });
    // @ts-expect-error not a channel
    bridge.handle('desktop:sync:list', () => []);
    // @ts-expect-error an event, not a call
    bridge.handle('desktop:auth:revoked', () => undefined);
    // @ts-expect-error the wrong result
    bridge.handle('desktop:sync:clear-jobs', () => ({ cleared: false }));
    // @ts-expect-error a field that the message doesn't have
    bridge.handle('desktop:materials:touch', ({ displayName }) => displayName);
  });

  test('passes the message and its sender to the handler, after parsing it if a parser is given', async () => {
    const { bridge, receive, onFailure } = startBridge();
    const openSupport = vi.fn<CallHandler<'desktop:open-support'>>();
    bridge.handle('desktop:open-support', openSupport);
    receive('desktop:open-support', 'guest');
    expect(openSupport).toHaveBeenCalledWith('guest', expect.objectContaining({ page: { id: 7 } }));

    const open = vi.fn();
    bridge.handle('desktop:app:open-external', open, (url) => {
      if (typeof url !== 'string') throw new Error('unauthorized');
      return url;
    });
    const failure = new Error('unauthorized');
    await expect(receive('desktop:app:open-external', 5)).rejects.toThrow(failure);
    expect(onFailure).toHaveBeenCalledWith(failure);
    expect(open).not.toHaveBeenCalled();

    open.mockRejectedValue(Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC' }));
    await expect(receive('desktop:app:open-external', 'https://glimbra.example')).rejects.toThrow('The disk is full.');
  });

  test('sends pages the payload that the event has', () => {
    const send = vi.fn();
    sendToPage({ send }, 'desktop:auth:sign-in-failed', 'Desktop browser sign in failed');
    sendToPage({ send }, 'desktop:app:open-about-requested');
    sendToPage({ send }, 'desktop:mcp:tool-call', { id: 'mcp_1', name: 'glimbra_status', arguments: {} });
    expect(send.mock.calls.map(([channel]) => channel)).toEqual([
      'desktop:auth:sign-in-failed',
      'desktop:app:open-about-requested',
      'desktop:mcp:tool-call',
    ]);
    // @ts-expect-error no payload
    expect(() => sendToPage({ send }, 'desktop:auth:revoked')).not.toThrow();
    // @ts-expect-error a wrong payload
    sendToPage({ send }, 'desktop:auth:revoked', { title: 'Signed out' });
  });
});
