/** Which icons are chosen for the export, by their places in the set. */
import type { IconSetCrop } from '@/lib/icon-set/crops';

export type IconSelection = ReadonlySet<number>;
type Icons = readonly Pick<IconSetCrop, 'index'>[];

/** Returns the state of a checkbox that stands for all of these icons. */
export function getCheckState(icons: Icons, selected: IconSelection): boolean | 'indeterminate' {
  const count = icons.filter(({ index }) => selected.has(index)).length;
  if (count === 0) return false;
  return count === icons.length || 'indeterminate';
}

/** Selects all of the icons, or deselects them when all are selected. */
export function toggleIcons(icons: Icons, selected: IconSelection): IconSelection {
  const next = new Set(selected);
  const isChosen = getCheckState(icons, selected) === true;
  for (const { index } of icons) {
    if (isChosen) next.delete(index);
    else next.add(index);
  }
  return next;
}
