/*
 * Tests the fake host itself, on which the other page tests rely. Calls go through the real bridge
 * object into the fake, which looks up a response by name, records the arguments and copies the
 * data both ways. Events and requests travel in the opposite direction, from the host to handlers
 * that the page has registered.
 */
import { afterAll, expect, test } from 'vitest';
import { getDesktopBridge, isDesktopRuntime } from '../client.page';
import { installFakeBridge } from './fake-bridge.page';
import { sampleMaterial, sampleStatus } from './samples.page';

// Runs after the last test, when the fake's own cleanup must have taken the bridge off `window`
// again.
afterAll(() => expect(isDesktopRuntime()).toBe(false));

test('a call for which the test has set no response rejects with its name', async () => {
  const { bridge } = installFakeBridge();
  await expect(bridge.materials.list()).rejects.toThrow(new Error('materials.list was not answered'));
});

test('calls get their responses and are recorded with their arguments', async () => {
  const host = installFakeBridge({
    'materials.list': [sampleMaterial()],
    'materials.rename': (id, displayName) => sampleMaterial({ id, displayName }),
    'app.quit': undefined,
  });
  const bridge = getDesktopBridge();
  expect(bridge).toBe(host.bridge);

  expect(await bridge?.materials.list()).toEqual([sampleMaterial()]);
  expect(await bridge?.materials.rename('mat_2', 'Moon')).toMatchObject({ id: 'mat_2', displayName: 'Moon' });
  expect(await bridge?.app.quit()).toBeUndefined();
  // Responses are looked up when a call arrives, so one can still be set after the bridge is in
  // use.
  host.respond('sync.deleteJob', () => {
    throw new Error('Desktop account changed during sync');
  });
  await expect(bridge?.sync.deleteJob('sync_1', { expectedPayload: {} })).rejects.toThrow(
    new Error('Desktop account changed during sync'),
  );
  // A message gets no response, so nothing is awaited and none has to be set. It is recorded
  // before `log` returns.
  bridge?.diagnostics.log({ level: 'info', scope: 'editor', event: 'opened' });

  expect(host.calls('materials.rename')).toEqual([['mat_2', 'Moon']]);
  // One call without arguments: the outer list holds the calls, the inner one the arguments, from
  // which undefined values at the end are removed.
  expect(host.calls('materials.list')).toEqual([[]]);
  expect(host.calls('sync.deleteJob')).toEqual([['sync_1', { expectedPayload: {} }]]);
  expect(host.calls('diagnostics.log')).toEqual([[{ level: 'info', scope: 'editor', event: 'opened' }]]);
  expect(host.log).toEqual(['materials.list', 'materials.rename', 'app.quit', 'sync.deleteJob', 'diagnostics.log']);
});

test('data that crosses the bridge is copied, and must be plain', async () => {
  const material = sampleMaterial({ details: { tags: ['a'] } });
  const host = installFakeBridge({ 'materials.list': [material] });
  const [received] = await host.bridge.materials.list();
  expect(received).toEqual(material);
  // Equal but not identical: the response went through `structuredClone`, so a page can't change
  // the test's own record.
  expect(received).not.toBe(material);

  // Functions can't be cloned. The copy is made before the call is recorded or its response is
  // looked up, so the call fails for that reason and not because it has no response.
  const details = { onClick: () => {} };
  await expect(
    host.bridge.materials.importBytes({ data: new Uint8Array(), fileName: 'a.png', details }),
  ).rejects.toThrow('could not be cloned');
});

test('a test can send events and requests as the host', async () => {
  const host = installFakeBridge();
  const names: (string | null | undefined)[] = [];
  const remove = host.bridge.app.onStatusUpdated(({ auth }) => names.push(auth.user?.id));
  host.send('app.onStatusUpdated', sampleStatus({ userId: 'user_1' }));
  expect(host.listeners('app.onStatusUpdated')).toBe(1);
  remove();
  expect(host.listeners('app.onStatusUpdated')).toBe(0);
  // Sent after `remove`, so it must leave `names` unchanged.
  host.send('app.onStatusUpdated', sampleStatus());
  expect(names).toEqual(['user_1']);

  const call = { name: 'glimbra_status', arguments: { verbose: true } };
  // Without a handler nothing could ever respond, so the fake rejects at once instead of leaving
  // the test waiting.
  await expect(host.request('mcp.onToolCall', call)).rejects.toThrow('mcp.onToolCall has no handler');
  host.bridge.mcp.onToolCall(async (message) => ({ content: [{ type: 'text', text: message.name }] }));
  // The fake adds an id to the message and finds the waiting promise by that id when the page's
  // response comes back.
  const { result } = await host.request('mcp.onToolCall', call);
  expect(result.content).toEqual([{ type: 'text', text: 'glimbra_status' }]);
});
