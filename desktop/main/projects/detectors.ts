import { join, posix } from 'node:path';
import type { Platform, PlatformProject, ProjectMarker } from '@/lib/generator/presets';
import { isRecord } from '@/lib/utils/records';
import { findAndroidApp } from './android-app';
import { anyTrue, ProjectFolder } from './folder';
import { isXcodeProjectFor } from './native-apple-layout';
import { isXcodeEntry } from './xcode-project';

const DEPENDENCY_SECTIONS = ['dependencies', 'devDependencies', 'peerDependencies', 'optionalDependencies'];

function hasPackageDependency(packageRecord: Readonly<Record<string, unknown>>, name: string): boolean {
  return DEPENDENCY_SECTIONS.some((section) => {
    const dependencies = packageRecord[section];
    return isRecord(dependencies) && Object.hasOwn(dependencies, name);
  });
}

async function dependsOnAny(folder: ProjectFolder, path: string, names: readonly string[]): Promise<boolean> {
  const packageRecord = await folder.readJsonRecord(join(path, 'package.json'));
  return packageRecord !== null && names.some((name) => hasPackageDependency(packageRecord, name));
}

type IsFolder = (path: string) => Promise<boolean>;

async function hasMarker(
  folder: ProjectFolder,
  path: string,
  marker: ProjectMarker,
  isFolder: IsFolder,
): Promise<boolean> {
  const { paths = [], packages = [], text, androidApp = false } = marker;
  return anyTrue([
    ...paths.map((name) => (name.endsWith('/') ? isFolder(posix.join(path, name)) : folder.exists(join(path, name)))),
    packages.length > 0 && dependsOnAny(folder, path, packages),
    text !== undefined && folder.readText(join(path, text.file)).then((content) => text.pattern.test(content ?? '')),
    androidApp && findAndroidApp(folder, path).then((app) => app !== null),
  ]);
}

/** Whether the folder, or its subfolder at `path`, has all markers of such a project. */
export async function isProject(
  folder: ProjectFolder,
  { markers }: Pick<PlatformProject, 'markers'>,
  path = '',
  isFolder: IsFolder = (name) => folder.hasDirectory(name),
): Promise<boolean> {
  if (markers === 'xcode') return (await folder.list(path)).some(({ name }) => isXcodeEntry(name));
  // Checked one by one because the first marker is usually missing, and the last ones require a search.
  for (const marker of markers) if (!(await hasMarker(folder, path, marker, isFolder))) return false;
  return true;
}

/** Whether the folder is a multi-platform project with a part for this platform. */
export async function hasProjectPart(folder: ProjectFolder, project: PlatformProject): Promise<boolean> {
  return project.partFolder !== undefined && isProject(folder, project, project.partFolder);
}

/** Whether the folder exists and wasn't created by an earlier export, which would not indicate a project. */
async function isOwnFolder(folder: ProjectFolder, { preset }: Platform, path: string): Promise<boolean> {
  const written = preset.sizes.filter(({ name }) => name.startsWith(path));
  const made = new Set(written.map(({ name }) => name.slice(path.length).split('/')[0]));
  const entries = (await folder.list(path)).filter(({ name }) => !name.startsWith('.'));
  const isMade = entries.length > 0 && entries.every(({ name }) => made.has(name));
  return !isMade && folder.hasDirectory(path);
}

/** Whether the folder itself is a project for the platform, even without the files of earlier exports. */
export const isWholeProject = (folder: ProjectFolder, platform: Platform, project: PlatformProject): Promise<boolean> =>
  isProject(folder, project, '', (path) => isOwnFolder(folder, platform, path));

/**
 * Whether a project uses the icons that an export for the platform writes into the folder. Also true for platforms
 * whose projects have no fixed place for icons.
 */
export async function showsIconsOf(folder: ProjectFolder, platform: Platform): Promise<boolean> {
  const { project, markers = [], libraryMarker } = platform;
  if (libraryMarker && (await isProject(folder, { markers: [libraryMarker] }))) return false;
  if (!project) return isProject(folder, { markers });
  if (project.markers !== 'xcode') {
    return anyTrue([hasProjectPart(folder, project), isWholeProject(folder, platform, project)]);
  }
  const system = platform.appIconSets?.mac ? 'mac' : 'phone';
  const isShownFrom = (path: string) => isXcodeProjectFor(new ProjectFolder(join(folder.path, path)), system);
  // The folder may belong to an app inside a project. It then has a catalogue where exports look for one.
  const around = (await isOwnFolder(folder, platform, 'Assets.xcassets/')) ? ['..', '../..', '../../..'] : [];
  return anyTrue([...['', ...around].map(isShownFrom), markers.length > 0 && isProject(folder, { markers })]);
}
