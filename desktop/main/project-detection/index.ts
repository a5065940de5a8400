// Looks for platform projects in the folder that the user exports into.
import { resolve } from 'node:path';
import type { DesktopExportFilterContext, DesktopExportProjectDetection } from '@/lib/desktop/export';
import { DESKTOP_EXPORT_PROJECT_ROOT_FOLDERS, isProjectPreset, type ProjectPreset } from '@/lib/desktop/export';
import { holdsAndroidProject, PROJECT_DETECTORS } from './detectors';
import { ProjectFolder } from './folder';
import { createNativeApplePathRewrites } from './native-apple-layout';

/** Null when the folder holds no project of the selected presets. Never fails. */
export async function createDesktopExportFilterContext(
  outputDirectory: string,
  selectedPresets: readonly string[],
): Promise<DesktopExportFilterContext | null> {
  const folder = new ProjectFolder(resolve(outputDirectory));
  const detections: DesktopExportProjectDetection[] = [];
  for (const preset of new Set(selectedPresets.filter(isProjectPreset))) {
    if (await PROJECT_DETECTORS[preset](folder)) detections.push(await detectLayout(folder, preset));
  }
  return detections.length > 0 ? { outputDirectory: folder.path, detections } : null;
}

/** The chosen presets that belong into a project when the folder holds none for them. */
export async function findPresetsWithoutProject(
  outputDirectory: string,
  selectedPresets: readonly string[],
): Promise<readonly string[]> {
  const folder = new ProjectFolder(resolve(outputDirectory));
  const presets = [...new Set(selectedPresets.filter(isProjectPreset))];
  const found = await Promise.all(
    presets.map(async (preset) => {
      return (await PROJECT_DETECTORS[preset](folder)) || (preset === 'android' && (await holdsAndroidProject(folder)));
    }),
  );
  return presets.filter((_, index) => !found[index]);
}

async function findPathRewrites(folder: ProjectFolder, preset: ProjectPreset) {
  if (preset === 'ios' || preset === 'macos') return createNativeApplePathRewrites(folder);
  // Its files lie as they would beside an iOS project; a project for Android alone has them at its root.
  return preset === 'android' ? { android: '' } : {};
}

async function detectLayout(folder: ProjectFolder, preset: ProjectPreset): Promise<DesktopExportProjectDetection> {
  const pathRewrites: Readonly<Record<string, string>> = await findPathRewrites(folder, preset);
  const allowedRootFolders: string[] = [];
  const skippedRootFolders: string[] = [];
  for (const rootFolder of DESKTOP_EXPORT_PROJECT_ROOT_FOLDERS[preset]) {
    const exists = await folder.hasDirectory(pathRewrites[rootFolder] ?? rootFolder);
    (exists ? allowedRootFolders : skippedRootFolders).push(rootFolder);
  }
  return { preset, projectRoot: true, allowedRootFolders, skippedRootFolders, pathRewrites };
}
