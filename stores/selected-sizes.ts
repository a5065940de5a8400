/** Converts the selected sizes between the editor's sets and the lists in files and records. */
import type { SelectedSizes } from '@/stores/editor';

export type SelectedSizeLists = Readonly<Record<string, readonly string[]>>;

export function selectedSizesToArrays(sizes: SelectedSizes): SelectedSizeLists {
  return Object.fromEntries(Object.entries(sizes).map(([preset, names]) => [preset, [...names]]));
}

export function selectedSizesFromArrays(lists: SelectedSizeLists): SelectedSizes {
  return Object.fromEntries(Object.entries(lists).map(([preset, names]) => [preset, new Set(names)]));
}
