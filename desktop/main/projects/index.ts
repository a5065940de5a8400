// Looks for platform projects in the folder that the user exports into.
import { dirname, resolve } from 'node:path';
import type { DesktopExportFilterContext, DesktopExportProjectDetection } from '@/lib/desktop/export';
import { getPlatform, type PlatformProject } from '@/lib/generator/presets';
import { findAndroidApp } from './android-app';
import { hasProjectPart, isWholeProject } from './detectors';
import { ProjectFolder } from './folder';
import { createNativeApplePathRewrites } from './native-apple-layout';

/**
 * Resolves to null when no exported path has to be adapted: the folder has no project for the selected presets, or one
 * that the paths fit already. Never rejects.
 */
export async function createDesktopExportFilterContext(
  outputDirectory: string,
  selectedPresets: readonly string[],
): Promise<DesktopExportFilterContext | null> {
  const folder = new ProjectFolder(resolve(outputDirectory));
  const detections: DesktopExportProjectDetection[] = [];
  for (const preset of new Set(selectedPresets)) {
    const platform = getPlatform(preset);
    const project = platform?.project;
    if (!project) continue;
    const hasPart = await hasProjectPart(folder, project);
    if (!hasPart && !(await isWholeProject(folder, platform, project))) continue;
    const detection = await detectLayout(folder, preset, project, hasPart);
    // If the project has a part for the platform, the exported paths usually fit without changes.
    if (!hasPart || Object.keys(detection.pathRewrites).length > 0) detections.push(detection);
  }
  return detections.length > 0 ? { outputDirectory: folder.path, detections } : null;
}

/** Matches entries in the root folder of a project with a build tool, but no files of earlier exports. */
const BUILT_PROJECT =
  /^(\.git|package\.json|pubspec\.yaml|Cargo\.toml|go\.mod|pom\.xml|CMakeLists\.txt|Podfile|Info\.plist|.+\.(swift|pro|gradle|gradle\.kts|xcworkspace|uproject|slnx?|(cs|fs|vb|vcx|xcode)proj))$/;

/** Also matches the entries of websites and browser extensions, which don't need a build tool. */
const ANY_PROJECT = new RegExp(`${BUILT_PROJECT.source}|^(manifest\\.json|index\\.html)$`);

/** The depth of a folder such as "src/assets/icon" within its project. */
const MAX_FOLDER_DEPTH = 3;

/** Returns the folder or its nearest parent that looks like a project. */
export async function findProjectAround(folder: string, entry = ANY_PROJECT): Promise<string | null> {
  let path = resolve(folder);
  for (let depth = 0; depth <= MAX_FOLDER_DEPTH; depth++) {
    if ((await new ProjectFolder(path).list()).some(({ name }) => entry.test(name))) return path;
    path = dirname(path);
  }
  return null;
}

/** Prefers projects with a build tool because a folder of static files inside one can look like a separate website. */
export const findWholeProject = async (folder: string): Promise<string | null> =>
  (await findProjectAround(folder, BUILT_PROJECT)) ?? findProjectAround(folder);

async function findPathRewrites(
  folder: ProjectFolder,
  preset: string,
  { markers, partFolder = '', androidApp }: PlatformProject,
  hasPart: boolean,
): Promise<Readonly<Record<string, string>>> {
  if (markers === 'xcode') {
    return createNativeApplePathRewrites(folder, getPlatform(preset)?.appIconSets?.mac ? 'mac' : 'phone');
  }
  const isWhole = partFolder !== '' && !hasPart;
  const app = androidApp ? await findAndroidApp(folder, hasPart ? partFolder : '') : null;
  const usualApp = isWhole ? androidApp?.slice(partFolder.length + 1) : androidApp;
  return {
    ...(isWhole && { [partFolder]: '' }),
    ...(androidApp && app !== null && app !== usualApp && { [androidApp]: app }),
  };
}

async function detectLayout(folder: ProjectFolder, preset: string, project: PlatformProject, hasPart: boolean) {
  const pathRewrites = await findPathRewrites(folder, preset, project, hasPart);
  const isMoved = (rootFolder: string) => Object.keys(pathRewrites).some((path) => path.startsWith(`${rootFolder}/`));
  const allowedRootFolders: string[] = [];
  const skippedRootFolders: string[] = [];
  for (const rootFolder of project.folders) {
    const exists = isMoved(rootFolder) || (await folder.hasDirectory(pathRewrites[rootFolder] ?? rootFolder));
    (exists ? allowedRootFolders : skippedRootFolders).push(rootFolder);
  }
  return { preset, projectRoot: true as const, allowedRootFolders, skippedRootFolders, pathRewrites };
}
