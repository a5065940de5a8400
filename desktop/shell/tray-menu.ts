// The tray's menu as Linux panels read it over D-Bus (`com.canonical.dbusmenu`).
import { Variant } from '@jellybrick/dbus-next';
import type { Bus, ServedInterface } from './dbus';
import type { MenuItem } from './types';

export const MENU_PATH = '/MenuBar';
const MENU_INTERFACE = 'com.canonical.dbusmenu';
const ROOT = 0;

interface Entry {
  /** The entry's place in the menu, so that a panel that still shows the previous menu refers to the right entry. */
  readonly id: number;
  readonly properties: Readonly<Record<string, Variant>>;
  readonly children: readonly Entry[];
  readonly click?: () => void;
}

const root = (children: readonly Entry[]): Entry => ({
  id: ROOT,
  properties: { 'children-display': new Variant('s', 'submenu') },
  children,
});

function toEntries(items: readonly MenuItem[], nextId: () => number): readonly Entry[] {
  return items.flatMap((item): Entry | [] => {
    if ('role' in item) return []; // roles act on a window, and a tray has none
    const id = nextId();
    if ('type' in item) return { id, properties: { type: new Variant('s', 'separator') }, children: [] };
    // An underscore would mark the shortcut letter.
    const label = new Variant('s', item.label.replaceAll('_', '__'));
    if ('submenu' in item) {
      const { properties } = root([]);
      return { id, properties: { label, ...properties }, children: toEntries(item.submenu, nextId) };
    }
    const isEnabled = item.enabled ?? true;
    const properties = { label, enabled: new Variant('b', isEnabled) };
    return { id, properties, children: [], click: isEnabled ? item.click : undefined };
  });
}

/** The menu's format on D-Bus: id, properties, children. */
const toLayout = ({ id, properties, children }: Entry, depth: number): unknown[] => [
  id,
  properties,
  depth === 0 ? [] : children.map((child) => new Variant('(ia{sv}av)', toLayout(child, depth - 1))),
];

export class TrayMenu {
  #entries = new Map<number, Entry>([[ROOT, root([])]]);
  #revision = 1;

  /** `onOpen` runs before a panel shows the menu, and may still change it. */
  constructor(
    private readonly bus: Bus,
    onOpen: () => void,
  ) {
    bus.serve(MENU_PATH, { [MENU_INTERFACE]: this.#interface(onOpen) });
  }

  set(items: readonly MenuItem[]): void {
    let last = ROOT;
    const menu = root(toEntries(items, () => ++last));
    this.#entries.clear();
    const addEntry = (entry: Entry) => {
      this.#entries.set(entry.id, entry);
      for (const child of entry.children) addEntry(child);
    };
    addEntry(menu);
    this.#revision += 1;
    this.bus.emit(MENU_PATH, MENU_INTERFACE, 'LayoutUpdated', 'ui', [this.#revision, ROOT]);
  }

  #interface(onOpen: () => void): ServedInterface {
    const find = (id: unknown) => {
      const entry = this.#entries.get(Number(id));
      if (!entry) throw new Error('The menu has no such entry.');
      return entry;
    };
    const open = (id: unknown) => {
      const before = this.#revision;
      if (id === ROOT) onOpen();
      return this.#revision !== before;
    };
    const handleEvent = (id: unknown, event: unknown) => {
      const click = this.#entries.get(Number(id))?.click;
      if (event === 'clicked' && click) setImmediate(click); // after the reply, so that errors don't reach the panel
    };
    return {
      properties: () => ({
        Version: new Variant('u', 3),
        TextDirection: new Variant('s', 'ltr'),
        Status: new Variant('s', 'normal'),
        IconThemePath: new Variant('as', []),
      }),
      methods: {
        GetLayout: ([parent, depth]) => ({
          signature: 'u(ia{sv}av)',
          body: [this.#revision, toLayout(find(parent), Number(depth))],
        }),
        GetGroupProperties: ([ids]) => {
          const wanted = Array.isArray(ids) && ids.length > 0 ? ids.map(Number) : [...this.#entries.keys()];
          const found = wanted.flatMap((id) => this.#entries.get(id) ?? []);
          return { signature: 'a(ia{sv})', body: [found.map(({ id, properties }) => [id, properties])] };
        },
        GetProperty: ([id, name]) => {
          const value = find(id).properties[String(name)];
          if (!value) throw new Error('The entry has no such property.');
          return { signature: 'v', body: [value] };
        },
        Event: ([id, event]) => {
          handleEvent(id, event);
          return undefined;
        },
        EventGroup: ([events]) => {
          if (Array.isArray(events)) for (const [id, event] of events) handleEvent(id, event);
          return { signature: 'ai', body: [[]] };
        },
        AboutToShow: ([id]) => ({ signature: 'b', body: [open(id)] }),
        AboutToShowGroup: ([ids]) => ({
          signature: 'aiai',
          body: [Array.isArray(ids) ? ids.filter(open) : [], []],
        }),
      },
    };
  }
}
