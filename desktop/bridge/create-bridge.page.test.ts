/*
 * Checks how `createBridge` turns the channel table into functions, using a transport that records
 * calls instead of reaching a host. The tests go through the kinds of operation: calls pack their
 * arguments into one message, events fan out to listeners, and requests from the host run a
 * handler whose outcome travels back as another call. Channel names and message shapes are spelled
 * out literally, so a change in the table shows up here.
 */
import { describe, expect, test, vi } from 'vitest';
import { SERVICE_UNREACHABLE } from '@/desktop/shared/mcp';
import type { PageTransport } from '@/desktop/shell/page/transport.page';
import { createBridge } from './create-bridge.page';

/** A transport that resolves every call to undefined, and lets a test send messages as the host. */
function connect() {
  // Listeners by channel. `on` fills the sets and `send` walks them, which is how a test plays the
  // host.
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  const transport = {
    call: vi.fn<PageTransport['call']>(async () => undefined),
    send: vi.fn<PageTransport['send']>(),
    on(channel: string, listener: (payload: unknown) => void) {
      // A set holds a function once, so each registration gets a closure of its own. Registering
      // one listener twice then makes two entries, and the returned function removes just its own;
      // calling it again does nothing.
      const registration = (payload: unknown) => listener(payload);
      const registered = listeners.get(channel) ?? new Set();
      listeners.set(channel, registered.add(registration));
      return () => registered.delete(registration);
    },
  };
  const send = (channel: string, payload?: unknown) => {
    for (const listener of listeners.get(channel) ?? []) listener(payload);
  };
  return { bridge: createBridge(transport), transport, send };
}

describe('calls', () => {
  test('put their arguments into one message', () => {
    const { bridge, transport } = connect();
    // An empty object is enough, since the bridge passes the snapshot on without looking inside.
    const snapshot = {} as Parameters<typeof bridge.history.create>[1];
    bridge.app.getStatus();
    bridge.app.openExternal('https://glimbra.example');
    bridge.app.signInWithGlimbra({ initialMode: 'signup' });
    // The empty name must arrive as an empty string, not be treated as left out.
    bridge.materials.rename('mat_1', '');
    // The third argument is skipped. Its key stays in the message with the value undefined, which
    // JSON drops, so the expected text has just three fields.
    bridge.history.create(null, snapshot, undefined, 'data:,');
    bridge.projects.list();
    // The options are spread into the message beside `id`, and `b` stays before `a`. Without
    // options, as in the next call, there is nothing to spread and `id` remains alone.
    bridge.sync.deleteJob('sync_1', { expectedPayload: { b: 1, a: 2 } });
    bridge.sync.deleteJob('sync_1');
    bridge.api.readStream('stream');

    // Compared as JSON, since the order of keys counts.
    const sent = transport.call.mock.calls.map(([channel, message]) => `${channel} ${JSON.stringify(message)}`);
    expect(sent).toEqual([
      'desktop:status undefined',
      'desktop:app:open-external "https://glimbra.example"',
      'desktop:auth:sign-in-with-glimbra {"initialMode":"signup"}',
      'desktop:materials:rename {"id":"mat_1","displayName":""}',
      'desktop:history:create {"displayName":null,"snapshot":{},"previewImage":"data:,"}',
      'desktop:projects:list {}',
      'desktop:sync:delete-job {"id":"sync_1","expectedPayload":{"b":1,"a":2}}',
      'desktop:sync:delete-job {"id":"sync_1"}',
      'desktop:api:stream-read "stream"',
    ]);
    // Index 5 is `projects.list()`. The JSON above shows it as `{}`, while this strict comparison
    // also sees the key `limit` with the value undefined.
    expect(transport.call.mock.calls[5]?.[1]).toStrictEqual({ limit: undefined });
  });

  test('send nothing but their own arguments', () => {
    const { bridge, transport } = connect();
    // A button would pass its click event as the first argument. The operation takes none, so the
    // event must be dropped; sending it on would hand the transport an object that can't be
    // cloned.
    const quit: (event: Event) => unknown = bridge.app.quit; // as an event handler of a button
    quit(new MouseEvent('click'));
    expect(transport.call).toHaveBeenCalledWith('desktop:app:quit', undefined);
  });

  test('do not compile with wrong arguments', () => {
    const { bridge } = connect();
    // @ts-expect-error the name must be a string
    bridge.materials.rename('mat_1', 5);
    // @ts-expect-error the name is missing
    bridge.materials.rename('mat_1');
    // @ts-expect-error no such action
    bridge.app.windowControl('maximize');
    // @ts-expect-error a job always has a payload
    bridge.sync.recordJob({ kind: 'history-delete' });
    // @ts-expect-error results are promises
    bridge.materials.list().length;
    // @ts-expect-error the functions of the bridge are read-only
    expect(() => (bridge.app.quit = async () => {})).toThrow(TypeError);
  });
});

describe('events', () => {
  test('reach every registration, and unsubscribing removes only one of them', () => {
    const { bridge, send } = connect();
    const listener = vi.fn();
    const remove = bridge.app.onSignInFailed(listener);
    bridge.app.onSignInFailed(listener);
    send('desktop:auth:sign-in-failed', 'no');
    expect(listener.mock.calls).toEqual([['no'], ['no']]);
    remove();
    // A repeated removal must not take away the second registration of the same listener.
    remove();
    send('desktop:auth:sign-in-failed', '');
    // One entry is left, so the second event adds a single call. Its payload is an empty string,
    // which still counts as a payload; undefined alone means there is none.
    expect(listener.mock.calls).toEqual([['no'], ['no'], ['']]);
  });

  test('without a payload call their handler without arguments', () => {
    const { bridge, send } = connect();
    const open = vi.fn();
    bridge.app.onOpenAboutRequested(open);
    send('desktop:app:open-about-requested');
    // One call with an empty argument list, which differs from a call with an explicit undefined.
    expect(open.mock.calls).toEqual([[]]);
  });

  test('reach the other handlers when one fails', () => {
    const { bridge, send } = connect();
    const failure = new Error('A panel failed');
    // Replaced so that the deliberate failure is recorded here instead of surfacing as an uncaught
    // error of the test run.
    const report = vi.spyOn(window, 'reportError').mockImplementation(() => {});
    const listener = vi.fn();
    bridge.app.onSignInFailed(() => {
      throw failure;
    });
    // Registered after the failing handler, and so called after it. If the exception escaped, the
    // loop in `send` would stop before reaching this one.
    bridge.app.onSignInFailed(listener);
    send('desktop:auth:sign-in-failed', 'no');
    expect(listener).toHaveBeenCalledOnce();
    expect(report).toHaveBeenCalledWith(failure);
    report.mockRestore();
  });
});

describe('requests from the host', () => {
  const png = { data: new Uint8Array([1]), mimeType: 'image/png' };
  // The shape of a failed tool call: the text appears once as content to read and once as
  // structured data.
  const toolFailed = (text: string) => ({
    result: {
      isError: true,
      content: [{ type: 'text', text }],
      structuredContent: { error: 'desktop_mcp_tool_failed', message: text },
    },
  });

  // Returns a handler that throws when called. Called inside an async function, as for "a late
  // error", it gives a rejected promise instead.
  const fails = (thrown: unknown) => () => {
    throw thrown;
  };

  // Each row gives a handler and the part of the response that follows the id. Immediate and late
  // outcomes must look the same to the host. An error with an empty message, or a thrown value
  // that isn't an `Error`, gets the fixed fallback text.
  test.for<[string, () => typeof png | Promise<typeof png>, object]>([
    ['a result', () => png, { result: png }],
    ['a late result', async () => png, { result: png }],
    ['an error', fails(new Error('No image')), { error: 'No image' }],
    ['a late error', async () => fails(new Error('No image'))(), { error: 'No image' }],
    ['an error without a message', fails(new Error()), { error: 'Desktop export worker failed' }],
    ['a thrown text', fails('No image'), { error: 'Desktop export worker failed' }],
  ])('to render get a response when the handler gives %s', async ([, handler, response]) => {
    const { bridge, transport, send } = connect();
    bridge.exports.onRenderRequest(handler);
    send('desktop:exports:render-request', { id: 'export_1', request: {} });
    // The handler's result is awaited before the response is sent, so the call isn't there yet
    // when `send` returns.
    await vi.waitFor(() => expect(transport.call).toHaveBeenCalledOnce());
    expect(transport.call).toHaveBeenCalledWith('desktop:exports:render-result', { id: 'export_1', ...response });
  });

  // Rows pair what the tool throws with the text the host gets. Even null must yield a response,
  // and the `TypeError` of a failed fetch is reported as an unreachable service instead of by its
  // own message.
  test.for<[unknown, string]>([
    [new Error('No such set'), 'No such set'],
    [new Error(''), 'Desktop MCP tool failed'],
    [null, 'Desktop MCP tool failed'],
    [new TypeError('fetch failed'), SERVICE_UNREACHABLE],
  ])('to run a tool get an error result when the tool throws %s', async ([thrown, text]) => {
    const { bridge, transport, send } = connect();
    bridge.mcp.onToolCall(fails(thrown));
    send('desktop:mcp:tool-call', { id: 'mcp_1', name: 'glimbra_status', arguments: {} });
    await vi.waitFor(() => expect(transport.call).toHaveBeenCalledOnce());
    // Unlike a failed render, which answers with `error`, a failed tool answers with a `result`
    // marked `isError`.
    expect(transport.call).toHaveBeenCalledWith('desktop:mcp:tool-result', { id: 'mcp_1', ...toolFailed(text) });
  });

  test("get a response even when their result can't be sent", async () => {
    const { bridge, transport, send } = connect();
    // Just the first call is rejected; the next falls back to the default and succeeds. The
    // rendering itself works, so the failure lies in sending its result.
    transport.call.mockRejectedValueOnce(new Error('A function cannot be sent'));
    bridge.exports.onRenderRequest(() => png);
    send('desktop:exports:render-request', { id: 'export_1', request: {} });
    // The first call is the attempt to send the image, the second the error response under the
    // same id. Without the second, the host would go on waiting for `export_1`.
    await vi.waitFor(() => expect(transport.call).toHaveBeenCalledTimes(2));
    expect(transport.call).toHaveBeenLastCalledWith('desktop:exports:render-result', {
      id: 'export_1',
      error: 'A function cannot be sent',
    });
  });
});
