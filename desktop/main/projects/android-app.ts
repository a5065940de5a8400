import type { ProjectFolder } from './folder';
import { isIgnoredFolder, joinRelative } from './native-apple-search';

/** A module's folders for the manifest and the resources of an app. Multi-platform projects use the second one. */
const SOURCE_SETS = ['src/main', 'src/androidMain'];

const PHONE_APP = 2;
const FOR_WATCH_OR_CAR = /android\.hardware\.type\.(watch|automotive)/;

/**
 * Finds the folder with the app's manifest in the Gradle project at `path`: that of the module whose icon a launcher
 * shows, usually "app". The project may be the module itself.
 */
export async function findAndroidApp(folder: ProjectFolder, path = ''): Promise<string | null> {
  const usual = joinRelative(path, 'app/src/main');
  if (await folder.hasDirectory(usual)) return usual;
  const best = (await rateApps(folder, path)).toSorted((a, b) => b.rating - a.rating)[0];
  return best && best.rating > 0 ? best.sourceSet : null;
}

/** Finds the folders of all manifests that set the icon of a phone app. */
export async function findPhoneApps(folder: ProjectFolder, path: string): Promise<readonly string[]> {
  return (await rateApps(folder, path)).flatMap(({ sourceSet, rating }) => (rating === PHONE_APP ? [sourceSet] : []));
}

async function rateApps(folder: ProjectFolder, path: string) {
  const modules = (await folder.list(path)).filter((entry) => entry.isDirectory() && !isIgnoredFolder(entry.name));
  const names = ['', ...modules.map(({ name }) => name).toSorted()];
  return Promise.all(
    names.flatMap((name) => SOURCE_SETS.map((sourceSet) => rateApp(folder, joinRelative(path, name, sourceSet)))),
  );
}

export const removeComments = (xml: string): string => xml.replace(/<!--.*?(-->|$)/gs, '');

/** Reads the references to the app's icons from a manifest. Null for libraries and when there is no manifest. */
export function readManifestIcons(manifest: string | null) {
  const text = removeComments(manifest ?? '');
  const tags = text.match(/<(application|activity(-alias)?)\b(?:"[^"]*"|'[^']*'|[^"'<>])*>/g) ?? [];
  const app = tags.find((tag) => tag.startsWith('<application'));
  if (app === undefined) return null;
  const read = (tag: string, name: string) => new RegExp(`\\sandroid:${name}\\s*=\\s*["'](.*?)["']`).exec(tag)?.[1];
  return {
    icon: read(app, 'icon'),
    roundIcon: read(app, 'roundIcon'),
    /** The icons of activities, which launchers prefer to the app's icon. */
    activityIcons: tags.flatMap((tag) => (tag === app ? [] : (read(tag, 'icon') ?? []))),
  };
}

async function rateApp(folder: ProjectFolder, sourceSet: string) {
  const manifest = await folder.readText(`${sourceSet}/AndroidManifest.xml`);
  if (manifest !== null && readManifestIcons(manifest)?.icon)
    return { sourceSet, rating: FOR_WATCH_OR_CAR.test(manifest) ? 1 : PHONE_APP };
  const resources = await folder.list(`${sourceSet}/res`);
  return { sourceSet, rating: resources.some(({ name }) => name.startsWith('mipmap')) ? 1 : 0 };
}
