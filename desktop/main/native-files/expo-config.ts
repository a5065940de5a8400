import type { ProjectFolder } from '../project-detection/folder';
import type { OwnPlaces } from './folder-files';

const CONFIGS = ['app.config.ts', 'app.config.js', 'app.json'];
const ICONS = ['icon', 'adaptive-icon', 'adaptive-icon-background'].map((name) => `assets/images/${name}.png`);
/** Wins over the icon of its app. */
const LAYERED_ICON = /\.icon["']/;

/** An Expo app shows the icons that its config names. The export has an example of what to write there. */
export async function followExpoConfig(project: ProjectFolder, paths: readonly string[]): Promise<OwnPlaces> {
  const texts = await Promise.all(CONFIGS.map((config) => project.readText(config)));
  const present = CONFIGS.find((_, index) => texts[index] !== null);
  const text = texts.join();
  const isNamed = ICONS.every((icon) => text.includes(icon)) && !LAYERED_ICON.test(text);
  const isExported = ICONS.every((icon) => paths.includes(icon));
  return { moves: new Map(), obstacles: present && isExported && !isNamed ? [present] : [] };
}
