import type {
  DesktopExportFilterContext,
  DesktopExportFilteringSummary,
  DesktopExportSkippedFile,
} from '../../desktop/export';
import { createDesktopExportFilteringSummary, filterDesktopExportPath } from '../../desktop/export';
import { mergeContentsJson } from './merge-contents-json';
import type { IconPackFile } from './types';

export interface PlacedIconPack {
  /** The files to write by their final path, which is also in their `path`. */
  readonly files: ReadonlyMap<string, IconPackFile>;
  /** The files for which a project in the export folder has no place; null without a filter context. */
  readonly filtering: DesktopExportFilteringSummary | null;
}

/**
 * Adapts a finished pack to its target folder. If two files have the same path, the later one is written, but
 * `Contents.json` files are merged.
 */
export async function placePackFiles(
  packFiles: readonly IconPackFile[],
  filterContext: DesktopExportFilterContext | null = null,
): Promise<PlacedIconPack> {
  const files = new Map<string, IconPackFile>();
  const skippedFiles: DesktopExportSkippedFile[] = [];
  for (const file of packFiles) {
    const { shouldInclude, relativePath, skippedRootFolder } = filterDesktopExportPath(
      filterContext,
      file.preset,
      file.path,
    );
    if (!shouldInclude && skippedRootFolder) {
      skippedFiles.push({ preset: file.preset, relativePath, rootFolder: skippedRootFolder });
      continue;
    }
    const earlier = files.get(relativePath);
    const blob =
      earlier && isAppIconSetList(relativePath) ? await mergeContentsJson(earlier.blob, file.blob) : file.blob;
    files.set(relativePath, { ...file, path: relativePath, blob });
  }
  return {
    files,
    filtering: filterContext && createDesktopExportFilteringSummary(filterContext.detections, skippedFiles),
  };
}

/** Icons for several systems, such as iOS and macOS, can share one AppIcon set, and then also its descriptor. */
const isAppIconSetList = (path: string) => /(^|\/)Contents\.json$/.test(path);
