// The part of a desktop that shows tray icons, for tests.
import { Variant } from '@jellybrick/dbus-next';
import type { Bus } from '../dbus';
import { connectAs } from './bus';

const WATCHER = 'org.kde.StatusNotifierWatcher';
const MENU = { path: '/MenuBar', interface: 'com.canonical.dbusmenu' };

/** Starts a panel, which records the tray icons that are registered with it. */
export async function startPanel({ isShown = true } = {}) {
  const bus = await connectAs('session', WATCHER);
  const items: string[] = [];
  const registerItem = ([item]: readonly unknown[]) => {
    items.push(String(item));
    return undefined;
  };
  bus.serve('/StatusNotifierWatcher', {
    [WATCHER]: {
      properties: () => ({ IsStatusNotifierHostRegistered: new Variant('b', isShown) }),
      methods: { RegisterStatusNotifierItem: registerItem },
    },
  });
  return { bus, items };
}

export interface ShownEntry {
  readonly id: number;
  readonly label?: unknown;
  readonly enabled?: unknown;
  readonly children: readonly ShownEntry[];
}

function readEntry([id, properties, children]: [number, Record<string, Variant>, Variant[]]): ShownEntry {
  const shown = children.map(({ value }) => readEntry(value as Parameters<typeof readEntry>[0]));
  return { id, label: properties.label?.value, enabled: properties.enabled?.value, children: shown };
}

export async function openMenu(bus: Bus, destination: string): Promise<readonly ShownEntry[]> {
  await bus.call({ ...MENU, destination, member: 'AboutToShow', signature: 'i', body: [0] });
  const layout = { member: 'GetLayout', signature: 'iias', body: [0, -1, []] };
  const [, root] = await bus.call({ ...MENU, destination, ...layout });
  return readEntry(root as Parameters<typeof readEntry>[0]).children;
}

export const click = (bus: Bus, destination: string, id = 0) =>
  bus.call({
    ...MENU,
    destination,
    member: 'Event',
    signature: 'isvu',
    body: [id, 'clicked', new Variant('i', 0), 0],
  });
