// Linux only: the browser's window shows in its theme's colour until the page has drawn its first picture.
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** The pages' ground. */
const GROUND = '#0a0a0a';
const NAME = 'Glimbra';
const RULE = `* { background-color: ${GROUND}; background-image: none; color: #ededed; }\n`;
/** What programs search that have no list of their own. */
const USUAL_DATA_FOLDERS = '/usr/local/share:/usr/share';

/** Lays a theme into the profile that is nowhere brighter than the pages. Gives what makes the browser find it. */
export function installTheme(profileFolder: string, env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const data = join(profileFolder, 'theme');
  for (const version of ['gtk-3.0', 'gtk-4.0']) {
    const folder = join(data, 'themes', NAME, version);
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, 'gtk.css'), RULE);
  }
  return { GTK_THEME: NAME, XDG_DATA_DIRS: `${data}:${env.XDG_DATA_DIRS || USUAL_DATA_FOLDERS}` };
}
