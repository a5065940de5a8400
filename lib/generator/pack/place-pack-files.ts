import type {
  DesktopExportFilterContext,
  DesktopExportFilteringSummary,
  DesktopExportSkippedFile,
} from '../../desktop/export';
import { createDesktopExportFilteringSummary, filterDesktopExportPath } from '../../desktop/export';
import { mergeContentsJson } from './merge-contents-json';
import type { IconPackFile } from './types';

export interface PlacedIconPack {
  /** What is written, by path. `path` of a file is its final one too. */
  readonly files: ReadonlyMap<string, IconPackFile>;
  /** What a project in the export folder has no place for; null without a filter context. */
  readonly filtering: DesktopExportFilteringSummary | null;
}

/** Fits a finished pack into the folder it goes to. Of two files with one path the later one is written. */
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

/** Icons for several systems, such as iOS and macOS, can lie in one AppIcon set, which then has one descriptor. */
const isAppIconSetList = (path: string) => /(^|\/)Contents\.json$/.test(path);
