/**
 * The named groups into which a user sorts the icons of a set. They are stored on this device only, by user and set.
 * Icon indexes can change between versions of a set, so each record also contains the icon names.
 */
import { type IconSetGroup, normalizeIconSetGroups } from '@/lib/icon-set/groups';
import { isRecord } from '@/lib/utils/records';

export { type IconSetGroup, normalizeIconSetGroups } from '@/lib/icon-set/groups';

/** Dispatched after each change, so that all panels that show these groups reload them. */
export const ICONSET_GROUPS_EVENT = 'glimbra:iconset-groups';

declare global {
  interface WindowEventMap {
    [ICONSET_GROUPS_EVENT]: CustomEvent<{ readonly key: string }>;
  }
}

export function getIconSetGroupsKey(userId: string | null, collectionId: string): string {
  return `glimbra:iconset-groups:v1:${JSON.stringify([userId, collectionId])}`;
}

export function readIconSetGroups(key: string, names: readonly string[]): IconSetGroup[] {
  try {
    const record: unknown = JSON.parse(localStorage.getItem(key) ?? 'null');
    if (!isRecord(record) || record.version !== 1 || !Array.isArray(record.names)) return [];
    const savedNames: readonly unknown[] = record.names;
    // Missing sheets leave places without a name.
    const indexes = new Map<unknown, number>(names.flatMap((name, index) => (name ? [[name, index] as const] : [])));
    const findIcon = (icon: number) => {
      const name = savedNames[icon];
      return name && names[icon] === name ? icon : indexes.get(name);
    };
    const groups = normalizeIconSetGroups(record.groups, savedNames.length).map((group) => ({
      ...group,
      icons: group.icons.map(findIcon),
    }));
    return normalizeIconSetGroups(groups, names.length);
  } catch {
    return [];
  }
}

/** Throws when the browser's storage is full. */
export function writeIconSetGroups(key: string, names: readonly string[], groups: readonly IconSetGroup[]): void {
  localStorage.setItem(key, JSON.stringify({ version: 1, names, groups }));
  window.dispatchEvent(new CustomEvent(ICONSET_GROUPS_EVENT, { detail: { key } }));
}

/** Without a target, the icons are removed from all groups. */
export function moveIconsToGroup(
  groups: readonly IconSetGroup[],
  icons: ReadonlySet<number>,
  targetId: string | null,
): IconSetGroup[] {
  return groups.map((group) =>
    group.id === targetId
      ? { ...group, icons: [...new Set([...group.icons, ...icons])].sort((a, b) => a - b), collapsed: false }
      : { ...group, icons: group.icons.filter((icon) => !icons.has(icon)) },
  );
}
