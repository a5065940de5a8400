/** The chosen sizes as lists, for files and records; the editor keeps them as sets. */
import type { SelectedSizes } from '@/stores/editor';

export type SelectedSizeLists = Readonly<Record<string, readonly string[]>>;

export function selectedSizesToArrays(sizes: SelectedSizes): SelectedSizeLists {
  return Object.fromEntries(Object.entries(sizes).map(([preset, names]) => [preset, [...names]]));
}

export function selectedSizesFromArrays(lists: SelectedSizeLists): SelectedSizes {
  return Object.fromEntries(Object.entries(lists).map(([preset, names]) => [preset, new Set(names)]));
}
