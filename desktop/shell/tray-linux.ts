// The tray of Linux desktops: an item on the session bus that the panel finds and draws.
import { setTimeout as wait } from 'node:timers/promises';
import { Variant } from '@jellybrick/dbus-next';
import { Bus } from './dbus';
import { Emitter } from './emitter';
import { readPixels } from './images';
import { MENU_PATH, TrayMenu } from './tray-menu';
import type { ShellImage, ShellTray, TrayEvents, TrayOptions } from './types';

const WATCHER = 'org.kde.StatusNotifierWatcher';
const WATCHER_OBJECT = { destination: WATCHER, path: '/StatusNotifierWatcher' };
const ITEM = 'org.kde.StatusNotifierItem';
const ITEM_PATH = '/StatusNotifierItem';

/** How long a panel may take to restart. */
const MAX_RESTART_MS = 5000;

type Pixmap = readonly [width: number, height: number, argb: Buffer];

async function toPixmaps(image: ShellImage): Promise<readonly Pixmap[]> {
  if (image.isEmpty) return [];
  const { width, height, argb } = await readPixels(image);
  return [[width, height, argb]];
}

/** Returns false when no panel shows the icons that the watcher collects. */
async function hasPanel(bus: Bus): Promise<boolean> {
  if (!(await bus.ownerOf(WATCHER))) return false;
  const [shown] = await bus.call({
    ...WATCHER_OBJECT,
    interface: 'org.freedesktop.DBus.Properties',
    member: 'Get',
    signature: 'ss',
    body: [WATCHER, 'IsStatusNotifierHostRegistered'],
  });
  return !(shown instanceof Variant) || shown.value !== false;
}

async function register(bus: Bus): Promise<void> {
  const member = 'RegisterStatusNotifierItem';
  await bus.call({ ...WATCHER_OBJECT, interface: WATCHER, member, signature: 's', body: [bus.name] });
}

function itemProperties(name: string, pixmaps: readonly Pixmap[]): Readonly<Record<string, Variant>> {
  return {
    Category: new Variant('s', 'ApplicationStatus'),
    Id: new Variant('s', name),
    Title: new Variant('s', name),
    Status: new Variant('s', 'Active'),
    WindowId: new Variant('i', 0),
    IconName: new Variant('s', ''),
    IconPixmap: new Variant('a(iiay)', pixmaps),
    ToolTip: new Variant('(sa(iiay)ss)', ['', [], name, '']),
    ItemIsMenu: new Variant('b', true),
    Menu: new Variant('o', MENU_PATH),
  };
}

export async function createLinuxTray({ image, tooltip }: TrayOptions): Promise<ShellTray | null> {
  const pixmaps = await toPixmaps(image);
  const bus = await Bus.connect('session');
  if (!bus) return null;
  const events = new Emitter<TrayEvents>();
  // Panels open the menu themselves, whichever button was pressed, and notify us right before.
  const menu = new TrayMenu(bus, () => events.emit('right-click'));
  const openMenuInstead = () => {
    events.emit('click');
    throw new Error('This item only has a menu.');
  };
  bus.serve(ITEM_PATH, {
    [ITEM]: { properties: () => itemProperties(tooltip, pixmaps), methods: { Activate: openMenuInstead } },
  });
  try {
    if (!(await hasPanel(bus))) throw new Error('No panel shows tray icons.');
    await register(bus);
    const checkLater = async () => {
      await wait(MAX_RESTART_MS, null, { ref: false });
      if (!(await hasPanel(bus).catch(() => false))) events.emit('gone');
    };
    await bus.watchOwner(WATCHER, (owner) => {
      if (owner)
        register(bus).catch(() => {}); // a restarted panel doesn't have our icon yet
      else checkLater();
    });
    const panelGone = { sender: WATCHER, interface: WATCHER, member: 'StatusNotifierHostUnregistered' };
    await bus.listen(panelGone, checkLater);
  } catch {
    bus.close();
    return null;
  }
  return {
    setMenu: (items) => menu.set(items),
    popUpMenu() {},
    on: (event, listener) => events.on(event, listener),
    destroy: () => bus.close(),
  };
}
