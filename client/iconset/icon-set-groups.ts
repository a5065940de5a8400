/**
 * The named groups into which a user sorts the icons of a set. They stay on this device, by user and set. Indexes can
 * change between versions of a set, so a record also keeps the names that it was saved with.
 */
import { isRecord } from '@/lib/utils/records';

export interface IconSetGroup {
  readonly id: string;
  readonly name: string;
  /** Global icon indexes; each icon is in one group at most. */
  readonly icons: readonly number[];
  readonly collapsed: boolean;
}

/** Sent after each change, also of other panels: readers of the same key load anew. */
export const ICONSET_GROUPS_EVENT = 'glimbra:iconset-groups';

declare global {
  interface WindowEventMap {
    [ICONSET_GROUPS_EVENT]: CustomEvent<{ readonly key: string }>;
  }
}

export function getIconSetGroupsKey(userId: string | null, collectionId: string): string {
  return `glimbra:iconset-groups:v1:${JSON.stringify([userId, collectionId])}`;
}

/** What is no group is left out; an icon named twice stays in the first group. */
export function normalizeIconSetGroups(value: unknown, iconCount: number): IconSetGroup[] {
  if (!Array.isArray(value)) return [];
  const ids = new Set<string>();
  const taken = new Set<number>();
  const isFree = (icon: unknown): icon is number =>
    typeof icon === 'number' && Number.isInteger(icon) && icon >= 0 && icon < iconCount && !taken.has(icon);
  return value.flatMap((entry: unknown) => {
    if (!isRecord(entry)) return [];
    const { id, name, icons, collapsed } = entry;
    if (typeof id !== 'string' || !id || id.length > 80 || ids.has(id)) return [];
    if (typeof name !== 'string' || !name.trim() || !Array.isArray(icons)) return [];
    ids.add(id);
    const kept = icons.filter((icon: unknown) => isFree(icon) && taken.add(icon));
    return [{ id, name: name.trim().slice(0, 48), icons: kept, collapsed: collapsed === true }];
  });
}

export function readIconSetGroups(key: string, names: readonly string[]): IconSetGroup[] {
  try {
    const record: unknown = JSON.parse(localStorage.getItem(key) ?? 'null');
    if (!isRecord(record) || record.version !== 1 || !Array.isArray(record.names)) return [];
    const savedNames: readonly unknown[] = record.names;
    const indexes = new Map<unknown, number>(names.map((name, index) => [name, index]));
    const groups = normalizeIconSetGroups(record.groups, savedNames.length).map((group) => ({
      ...group,
      icons: group.icons.map((icon) => indexes.get(savedNames[icon])),
    }));
    return normalizeIconSetGroups(groups, names.length);
  } catch {
    return [];
  }
}

/** Fails when the browser's store is full. */
export function writeIconSetGroups(key: string, names: readonly string[], groups: readonly IconSetGroup[]): void {
  localStorage.setItem(key, JSON.stringify({ version: 1, names, groups }));
  window.dispatchEvent(new CustomEvent(ICONSET_GROUPS_EVENT, { detail: { key } }));
}

/** Without a target the icons leave all groups. */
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
