// Loads, traces and exports an icon set in a page for the benchmark.
import { readIconSetCrops } from '@/client/iconset/read-crops';
import type { IconSetCrop, IconSetCropSheet } from '@/lib/icon-set/crops';
import { exportIconSet } from '@/lib/icon-set/export/export-icon-set';
import type { IconSetExportFormat } from '@/lib/icon-set/export/formats';
import { vectorizeIconSetCrops } from '@/lib/icon-set/export/vectorize-crops';
import type { PageTime } from './pack-time';
import { watchPage } from './watch.page';

/**
 * Keeps one icon set between calls and times each step on it with `watchPage`. `loadSet` fills
 * `sheets` and `crops`, which tracing and exporting read, and `exportSet` leaves its result in
 * `archive` for `readArchive`. The signal is never aborted, because its controller is not kept; it
 * is there for the functions that take one.
 */
const { signal } = new AbortController();
let sheets: readonly IconSetCropSheet[] = [];
let crops: readonly IconSetCrop[] = [];

export function loadSet(set: readonly IconSetCropSheet[]): Promise<PageTime> {
  sheets = set;
  return watchPage(async () => {
    crops = await readIconSetCrops(set, signal);
  });
}

/** Traces only the first `count` icons, one after another. */
export function traceInTurn(count: number): Promise<PageTime> {
  return watchPage(async () => {
    for (const crop of crops.slice(0, count)) await vectorizeIconSetCrops([crop], signal);
  });
}

export function traceSet(): Promise<PageTime> {
  return watchPage(async () => {
    await vectorizeIconSetCrops(crops, signal);
  });
}

let archive = new Blob();

export function exportSet(format: IconSetExportFormat, size = 24, scales = [1, 2, 3]): Promise<PageTime> {
  // The first sheet's spec describes the set for the export, while the crops come from all sheets.
  // It is undefined until `loadSet` has run.
  const spec = sheets[0]?.generationMeta.iconSet;
  if (!spec) throw new Error('No set was loaded');
  return watchPage(async () => {
    archive = await exportIconSet(spec, crops, format, signal, undefined, { size, scales });
  });
}

/**
 * Resolves to the latest export as a data URL, which is plain text. Each export replaces the one
 * before it.
 */
export function readArchive(): Promise<string> {
  return new Promise((resolve) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.readAsDataURL(archive);
  });
}
