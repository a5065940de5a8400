// Adapts an export to the project in its folder: paths are rewritten to where the project keeps its icons, and files
// for folders that the project lacks are left out.
import { isProjectPreset } from './root-folders';
import type {
  DesktopExportFilterContext,
  DesktopExportFilteringSummary,
  DesktopExportPathDecision,
  DesktopExportProjectDetection,
  DesktopExportSkippedFile,
  DesktopExportSkippedPlatformFolder,
} from './types';

export function filterDesktopExportPath(
  context: DesktopExportFilterContext | null | undefined,
  preset: string,
  path: string,
): DesktopExportPathDecision {
  const detection = context?.detections.find((candidate) => candidate.preset === preset && candidate.projectRoot);
  const relativePath = detection ? rewritePath(path, detection.pathRewrites) : path;
  const folders = relativePath
    .split(/[/\\]/)
    .map((part) => part.trim())
    .filter(Boolean);
  const rootFolder = folders[0] ?? null;
  const tested = isProjectPreset(preset) ? folders : folders.slice(0, 1);
  const skippedRootFolder = tested.find((folder) => detection?.skippedRootFolders.includes(folder)) ?? null;
  return { shouldInclude: skippedRootFolder === null, relativePath, rootFolder, skippedRootFolder };
}

/** The longest matching prefix wins, because an icon set can be in a different place than its catalogue. */
function rewritePath(path: string, rewrites: DesktopExportProjectDetection['pathRewrites'] = {}): string {
  const normalized = path.replaceAll('\\', '/');
  const match = Object.entries(rewrites)
    .sort(([a], [b]) => b.length - a.length)
    .find(([start]) => normalized === start || normalized.startsWith(`${start}/`));
  if (!match) return path;
  const [start, target] = match;
  if (normalized === start) return target;
  const rest = normalized.slice(start.length + 1);
  return target ? `${target}/${rest}` : rest;
}

export function createDesktopExportFilteringSummary(
  detections: readonly DesktopExportProjectDetection[],
  skippedFiles: readonly DesktopExportSkippedFile[],
): DesktopExportFilteringSummary {
  const rows = new Map<string, DesktopExportSkippedPlatformFolder>();
  for (const { preset, rootFolder } of skippedFiles) {
    const key = JSON.stringify([preset, rootFolder]);
    rows.set(key, { preset, rootFolder, files: (rows.get(key)?.files ?? 0) + 1 });
  }
  const skippedPlatformFolders = [...rows.values()].sort(
    (a, b) => a.preset.localeCompare(b.preset) || a.rootFolder.localeCompare(b.rootFolder),
  );
  return { projectDetection: detections, skippedFiles, skippedPlatformFolders };
}
