// Some apps show the icons that their config names, or those in a folder of their own. That is the user's to change: all
// that an export can do is tell.
import { posix } from 'node:path';
import type { ProjectFolder } from '../project-detection/folder';
import type { OwnPlaces } from './folder-files';

const EXPO_CONFIGS = ['app.config.ts', 'app.config.js', 'app.json'];
const EXPO_ICONS = ['icon', 'adaptive-icon', 'adaptive-icon-background'].map((name) => `assets/images/${name}.png`);
/** Wins over the icon of its app. */
const LAYERED_ICON = /\.icon["']/;

const TAURI_CONFIG = 'src-tauri/tauri.conf.json';
const TAURI_ICONS = /"icon"\s*:\s*\[([^\]]*)\]/;

/** Where web projects keep what they serve. Files beside these folders are never seen. */
const SERVED_FOLDERS = ['public', 'static', 'app', 'src/app', 'src'];

export async function readAppConfigs(project: ProjectFolder, paths: readonly string[]): Promise<OwnPlaces> {
  const find = [findExpoObstacle, findTauriObstacle, findServedFavicon].map((look) => look(project, paths));
  return { moves: new Map(), obstacles: (await Promise.all(find)).filter((path) => path !== null) };
}

async function findServedFavicon(project: ProjectFolder, paths: readonly string[]): Promise<string | null> {
  if (!paths.some((path) => /^(web\/)?favicon\.ico$/.test(path))) return null;
  const files = SERVED_FOLDERS.map(async (folder) => {
    const favicon = (await project.list(folder)).find(({ name }) => /^favicon\.\w+$/.test(name));
    return favicon ? [`${folder}/${favicon.name}`] : [];
  });
  return (await Promise.all(files)).flat()[0] ?? null;
}

/** The export has an example of what to write there. */
async function findExpoObstacle(project: ProjectFolder, paths: readonly string[]): Promise<string | null> {
  if (!EXPO_ICONS.every((icon) => paths.includes(icon))) return null;
  const texts = await Promise.all(EXPO_CONFIGS.map((config) => project.readText(config)));
  const text = texts.join();
  const isNamed = EXPO_ICONS.every((icon) => text.includes(icon)) && !LAYERED_ICON.test(text);
  return isNamed ? null : (EXPO_CONFIGS.find((_, index) => texts[index] !== null) ?? null);
}

async function findTauriObstacle(project: ProjectFolder, paths: readonly string[]): Promise<string | null> {
  if (!paths.some((path) => path.startsWith('src-tauri/icons/'))) return null;
  const list = TAURI_ICONS.exec((await project.readText(TAURI_CONFIG)) ?? '')?.[1] ?? '';
  const named = Array.from(list.matchAll(/"(.*?)"/g), ([, icon = '']) => posix.join('src-tauri', icon));
  return named.every((icon) => paths.includes(icon)) ? null : TAURI_CONFIG;
}
