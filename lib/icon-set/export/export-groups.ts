import { hyphenateSymbols } from '../../utils/file-name';
import type { IconSetCrop } from '../crops';
import { type IconSetGroup, normalizeIconSetGroups } from '../groups';

/** A group with those of its icons that are exported. */
export interface ExportGroup {
  readonly id: string;
  readonly name: string;
  /** Ends in a slash. */
  readonly folder: string;
  readonly crops: readonly IconSetCrop[];
}

/** Leaves out groups without exported icons. Folders are still numbered by the position of the group in the set. */
export function listExportGroups(groups: readonly IconSetGroup[] = [], crops: readonly IconSetCrop[]): ExportGroup[] {
  // Deleted icons leave gaps, so that an index can exceed the number of icons.
  return normalizeIconSetGroups(groups, Number.POSITIVE_INFINITY)
    .map(({ id, name, icons }, position) => ({
      id,
      name,
      folder: `${String(position + 1).padStart(2, '0')}-${hyphenateSymbols(name)}/`,
      crops: crops.filter(({ index }) => icons.includes(index)),
    }))
    .filter((group) => group.crops.length > 0);
}

/** Returns the groups as the manifest lists them, or undefined when there are none. */
export function describeGroups(groups: readonly ExportGroup[]) {
  if (groups.length === 0) return undefined;
  return groups.map(({ id, name, crops }) => ({ id, name, icons: crops.map(({ fileName }) => fileName) }));
}
