// Linux only: the browser's window has the colour of its theme until the page has painted its first frame.
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** The background colour of the pages. */
const BACKGROUND_COLOR = '#0a0a0a';
const NAME = 'Glimbra';
const STYLE = `* { background-color: ${BACKGROUND_COLOR}; background-image: none; color: #ededed; }\n`;
/** The default for `XDG_DATA_DIRS`. */
const DEFAULT_DATA_FOLDERS = '/usr/local/share:/usr/share';

/** Writes a theme as dark as the pages into the profile. Returns the environment variables that select it. */
export function installTheme(profileFolder: string, env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const data = join(profileFolder, 'theme');
  for (const version of ['gtk-3.0', 'gtk-4.0']) {
    const folder = join(data, 'themes', NAME, version);
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, 'gtk.css'), STYLE);
  }
  return { GTK_THEME: NAME, XDG_DATA_DIRS: `${data}:${env.XDG_DATA_DIRS || DEFAULT_DATA_FOLDERS}` };
}
