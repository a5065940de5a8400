import { zipSync } from 'fflate';
import { readFile } from '@/lib/utils/image/file-bytes';
import { ZIP_ENTRIES } from '@/lib/utils/zip-entries';
import type { DesktopExportFilterContext, DesktopExportFilteringSummary } from '../../desktop/export';
import { finishIconPack } from './finish-icon-pack';
import { describePackWarnings, findPackWarnings } from './pack-warnings';
import { type PlacedIconPack, placePackFiles } from './place-pack-files';
import { renderIconPack } from './render-icon-pack';
import type { IconPackRequest } from './types';

export interface IconPackZipRequest extends IconPackRequest {
  readonly filterContext?: DesktopExportFilterContext | null;
}

export interface IconPackZipResult {
  readonly blob: Blob;
  /** Null when the request had no filter context. */
  readonly filtering: DesktopExportFilteringSummary | null;
  /** Warnings about the icons, for agents. */
  readonly message?: string | undefined;
}

export async function createDesktopIconPackZip({
  filterContext,
  ...request
}: IconPackZipRequest): Promise<IconPackZipResult> {
  const rendered = await renderIconPack(request);
  const [warnings, packFiles] = await Promise.all([findPackWarnings(rendered), finishIconPack(rendered)]);
  const pack = await placePackFiles(packFiles, filterContext);
  return { blob: await zipIconPack(pack), filtering: pack.filtering, message: describePackWarnings(warnings) };
}

export async function zipIconPack({ files }: PlacedIconPack): Promise<Blob> {
  const entries = await Promise.all([...files].map(async ([path, { blob }]) => [path, await readFile(blob)] as const));
  // Images are already compressed, so storing them as they are saves time.
  const archive = zipSync(Object.fromEntries(entries), { ...ZIP_ENTRIES, level: 0 });
  return new Blob([archive], { type: 'application/zip' });
}
