import sharp from 'sharp';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { images } from './images';
import { startBus, type TestBus } from './testing/bus';
import { click, openMenu, startPanel } from './testing/panel';
import { createTray } from './tray';

let testBus: TestBus;

beforeAll(async () => {
  testBus = await startBus();
  process.env.DBUS_SESSION_BUS_ADDRESS = testBus.address;
});

afterAll(() => testBus.close());

test('without a panel for tray icons, there is no tray', async () => {
  const options = { image: images.empty(), tooltip: 'Glimbra' };
  expect(await createTray(options)).toBeNull();
  const { bus } = await startPanel({ isShown: false });
  expect(await createTray(options)).toBeNull();
  bus.close();
  process.env.DBUS_SESSION_BUS_ADDRESS = 'unix:path=/nowhere';
  expect(await createTray(options)).toBeNull();
  process.env.DBUS_SESSION_BUS_ADDRESS = testBus.address;
});

test('a panel shows the icon and an up-to-date menu, and an item of the menu can remove the tray', async () => {
  const { bus, items } = await startPanel();
  const file = await sharp({ create: { width: 1, height: 1, channels: 3, background: '#123456' } })
    .png()
    .toBuffer();
  const image = { ...images.empty(), isEmpty: false, toPng: () => file };
  const tray = await createTray({ image, tooltip: 'Glimbra' });
  const [item = ''] = items;
  const properties = { interface: 'org.freedesktop.DBus.Properties', member: 'Get', signature: 'ss' };
  const [pixmaps] = await bus.call({
    ...properties,
    destination: item,
    path: '/StatusNotifierItem',
    body: ['org.kde.StatusNotifierItem', 'IconPixmap'],
  });
  expect(pixmaps).toMatchObject({ value: [[1, 1, Buffer.from('ff123456', 'hex')]] });

  const copy = vi.fn();
  const refused = vi.fn();
  let opened = 0;
  tray?.on('right-click', () => {
    opened += 1;
    tray.setMenu([
      { label: `Opened_${opened}`, enabled: false, click: refused },
      { type: 'separator' },
      { label: 'More', submenu: [{ label: 'Copy', click: copy }] },
      { label: 'Exit', click: () => tray.destroy() },
    ]);
  });
  await openMenu(bus, item);
  const [title, , more, exit] = await openMenu(bus, item);
  expect(title).toMatchObject({ label: 'Opened__2', enabled: false });
  await click(bus, item, title?.id);
  await click(bus, item, more?.children[0]?.id);
  expect(copy).toHaveBeenCalledOnce();
  expect(refused).not.toHaveBeenCalled();

  await click(bus, item, exit?.id);
  await vi.waitFor(async () => expect(await bus.ownerOf(item)).toBeNull(), 10_000);
  tray?.setMenu([]);
  bus.close();
});

test('a restarted panel gets the icon again, and a panel that stays away is reported', async () => {
  const before = await startPanel();
  const tray = await createTray({ image: images.empty(), tooltip: 'Glimbra' });
  before.bus.close();
  const after = await startPanel();
  await vi.waitFor(() => expect(after.items).toEqual(before.items), 10_000);

  const gone = vi.fn();
  tray?.on('gone', gone);
  after.bus.close();
  await vi.waitFor(() => expect(gone).toHaveBeenCalled(), 15_000);
  tray?.destroy();
});
