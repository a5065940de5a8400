/*
 * Packs the selected icons into a ZIP archive and passes it on to be saved under a name made from
 * the set's name and the format. Failures in either step reject the promise.
 */
import { saveFile } from '@/client/materials/save-file';
import type { IconSetCrop } from '@/lib/icon-set/crops';
import { exportIconSet } from '@/lib/icon-set/export/export-icon-set';
import type { IconSetExportFormat } from '@/lib/icon-set/export/formats';
import type { IconSetExportOptions } from '@/lib/icon-set/export/options';
import type { IconSetSpec } from '@/lib/icon-set/icon-set-spec';
import { hyphenateSymbols, truncateText } from '@/lib/utils/file-name';

export interface IconSetExport {
  readonly spec: IconSetSpec;
  readonly icons: readonly IconSetCrop[];
  readonly format: IconSetExportFormat;
  readonly options: IconSetExportOptions;
}

/** Packs the icons and asks where to save them. Resolves to false when the user cancels. */
export async function saveIconSetExport(
  { spec, icons, format, options }: IconSetExport,
  signal: AbortSignal,
  onProgress: (done: number) => void,
): Promise<boolean> {
  const archive = await exportIconSet(spec, icons, format, signal, onProgress, options);
  // Without this check, an export aborted while packing could still go on to the save step. The
  // caller gets the same false as for a cancelled save.
  if (signal.aborted) return false;
  return saveFile(archive, {
    suggestedName: getExportFileName(spec.name, format),
    filters: [{ name: 'ZIP', extensions: ['zip'] }],
  });
}

/**
 * The limit of 64 applies to the set's name alone, before the format and extension are added. A
 * name that ends up empty becomes "iconset".
 */
export function getExportFileName(setName: string, format: IconSetExportFormat): string {
  return `${truncateText(64, hyphenateSymbols(setName)) || 'iconset'}-${format}.zip`;
}
