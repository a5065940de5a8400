/** The export in pages without a host, which downloads one archive. */

import { type IconPackFile, type PlacedIconPack, placePackFiles, zipIconPack } from '@/lib/generator/pack';
import { downloadFile } from '@/lib/generator/project-file/pickers';
import { isAnalyticsAllowed } from '@/lib/preferences/privacy-flags';
import { comesFromToolPage } from '../web-referrer';

export interface DownloadedPack extends PlacedIconPack {
  readonly archiveName: string;
}

export async function downloadIconPack(
  finishing: Promise<readonly IconPackFile[]>,
  name: string,
): Promise<DownloadedPack> {
  const pack = await placePackFiles(await finishing);
  const archiveName = `${name}.zip`;
  downloadFile(await zipIconPack(pack), archiveName);
  announceExport(pack);
  return { ...pack, archiveName };
}

/**
 * Dispatched for the site around the editor, which counts the exports of users from its tool pages, if they allow it.
 * The event itself sends nothing.
 */
export const EXPORT_SUCCESS_EVENT = 'glimbra:export-success';

function announceExport({ files }: PlacedIconPack): void {
  if (!comesFromToolPage() || !isAnalyticsAllowed()) return;
  const presets = [...new Set(Array.from(files.values(), ({ preset }) => preset))];
  window.dispatchEvent(new CustomEvent(EXPORT_SUCCESS_EVENT, { detail: { presets } }));
}
