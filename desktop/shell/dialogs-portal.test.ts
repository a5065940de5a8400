import { Variant } from '@jellybrick/dbus-next';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Bus } from './dbus';
import type { FileDialog } from './dialog-backend';
import { portalDialogs } from './dialogs-portal';
import { connectAs, startBus, type TestBus } from './testing/bus';

const PORTAL = 'org.freedesktop.portal.Desktop';
const PATH = '/org/freedesktop/portal/desktop';

const DIALOG: FileDialog = {
  kind: 'open',
  title: 'Pick',
  buttonLabel: 'Import',
  folder: '/home/me',
  fileName: '',
  filters: [{ name: 'Images', extensions: ['png'] }],
  multiple: true,
  parent: 0xabc,
  signal: new AbortController().signal,
};

let testBus: TestBus;

beforeAll(async () => {
  testBus = await startBus();
  process.env.DBUS_SESSION_BUS_ADDRESS = testBus.address;
});

afterAll(() => testBus.close());

interface PortalCall {
  readonly member: string;
  readonly parent: unknown;
  readonly title: unknown;
  readonly options: Readonly<Record<string, unknown>>;
}

/** `respond` runs before the caller receives its reply because a fast portal may respond that early. */
async function startPortal(respond: (portal: Bus, request: string) => void) {
  const portal = await connectAs('session', PORTAL);
  const calls: PortalCall[] = [];
  const method = (member: string) => (body: readonly unknown[], caller: string) => {
    const [parent, title, variants] = body;
    const options = Object.fromEntries(
      Object.entries(variants ?? {}).map(([name, variant]) => [name, variant instanceof Variant && variant.value]),
    );
    calls.push({ member, parent, title, options });
    const request = `${PATH}/request/${caller.slice(1).replaceAll('.', '_')}/${options.handle_token}`;
    respond(portal, request);
    return { signature: 'o', body: [request] };
  };
  portal.serve(PATH, {
    'org.freedesktop.portal.FileChooser': {
      properties: () => ({ version: new Variant('u', 4) }),
      methods: { OpenFile: method('OpenFile'), SaveFile: method('SaveFile') },
    },
  });
  return { portal, calls };
}

const respondWith =
  (response: number, ...uris: readonly string[]) =>
  (portal: Bus, request: string) => {
    const results = { uris: new Variant('as', uris) };
    portal.emit(request, 'org.freedesktop.portal.Request', 'Response', 'ua{sv}', [response, results]);
  };

test('the next backend is used when there is no portal', async () => {
  expect(await portalDialogs.chooseFiles(DIALOG)).toBeNull();
});

test('the portal receives the complete request, and the URLs that it returns become paths', async () => {
  const { portal, calls } = await startPortal(respondWith(0, 'file:///home/me/gr%C3%B6%C3%9Fe%20%231.png'));
  expect(await portalDialogs.chooseFiles(DIALOG)).toEqual(['/home/me/größe #1.png']);
  await portalDialogs.chooseFiles({ ...DIALOG, kind: 'save', fileName: 'icons.zip', filters: [], parent: null });
  portal.close();

  expect(calls[0]).toMatchObject({ member: 'OpenFile', parent: 'x11:abc', title: 'Pick' });
  expect(calls[0]?.options).toMatchObject({
    accept_label: 'Import',
    multiple: true,
    current_folder: Buffer.from('/home/me\0'),
    filters: [
      [
        'Images',
        [
          [0, '*.png'],
          [0, '*.PNG'],
        ],
      ],
    ],
  });
  expect(calls[1]).toMatchObject({ member: 'SaveFile', parent: '', options: { current_name: 'icons.zip' } });
});

test('a canceled dialog returns no paths', async () => {
  const { portal } = await startPortal(respondWith(1));
  expect(await portalDialogs.chooseFiles(DIALOG)).toEqual([]);
  portal.close();
});

test('a file name that is not valid UTF-8 makes only its own dialog fail', async () => {
  const { portal } = await startPortal(respondWith(0, 'file:///home/me/gr%F6%DFe.png'));
  await expect(portalDialogs.chooseFiles(DIALOG)).rejects.toThrow('name');
  portal.close();
});

test('a dialog fails when its portal ends unexpectedly', async () => {
  await startPortal((portal) => setTimeout(() => portal.close(), 50));
  await expect(portalDialogs.chooseFiles(DIALOG)).rejects.toThrow('closed unexpectedly');
});
