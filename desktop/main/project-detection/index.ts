// Looks for platform projects in the folder that the user exports into.
import { resolve } from 'node:path';
import type { DesktopExportFilterContext, DesktopExportProjectDetection } from '@/lib/desktop/export';
import { getPlatform, type PlatformProject } from '@/lib/generator/presets';
import { hasProjectPart, isProject } from './detectors';
import { ProjectFolder } from './folder';
import { createNativeApplePathRewrites } from './native-apple-layout';

/** Null when the folder holds no project of the selected presets. Never fails. */
export async function createDesktopExportFilterContext(
  outputDirectory: string,
  selectedPresets: readonly string[],
): Promise<DesktopExportFilterContext | null> {
  const folder = new ProjectFolder(resolve(outputDirectory));
  const detections: DesktopExportProjectDetection[] = [];
  for (const [preset, project] of findProjectPresets(selectedPresets)) {
    // Where a project has a part for the platform, the files lie right as they are.
    if (!(await isProject(folder, project)) || (await hasProjectPart(folder, project))) continue;
    detections.push(await detectLayout(folder, preset, project));
  }
  return detections.length > 0 ? { outputDirectory: folder.path, detections } : null;
}

/** The chosen presets that belong into a project when the folder holds none for them. */
export async function findPresetsWithoutProject(
  outputDirectory: string,
  selectedPresets: readonly string[],
): Promise<readonly string[]> {
  const folder = new ProjectFolder(resolve(outputDirectory));
  const missing = Array.from(findProjectPresets(selectedPresets), async ([preset, project]) =>
    (await isProject(folder, project)) || (await hasProjectPart(folder, project)) ? [] : [preset],
  );
  return (await Promise.all(missing)).flat();
}

/** Each of the presets that have projects, once. */
function findProjectPresets(presets: readonly string[]): ReadonlyMap<string, PlatformProject> {
  return new Map(
    presets.flatMap((preset) => {
      const project = getPlatform(preset)?.project;
      return project ? [[preset, project]] : [];
    }),
  );
}

async function findPathRewrites(folder: ProjectFolder, { signs, partFolder }: PlatformProject) {
  if (signs === 'xcode') return createNativeApplePathRewrites(folder);
  return partFolder === undefined ? {} : { [partFolder]: '' };
}

async function detectLayout(
  folder: ProjectFolder,
  preset: string,
  project: PlatformProject,
): Promise<DesktopExportProjectDetection> {
  const pathRewrites: Readonly<Record<string, string>> = await findPathRewrites(folder, project);
  const allowedRootFolders: string[] = [];
  const skippedRootFolders: string[] = [];
  for (const rootFolder of project.folders) {
    const exists = await folder.hasDirectory(pathRewrites[rootFolder] ?? rootFolder);
    (exists ? allowedRootFolders : skippedRootFolders).push(rootFolder);
  }
  return { preset, projectRoot: true, allowedRootFolders, skippedRootFolders, pathRewrites };
}
