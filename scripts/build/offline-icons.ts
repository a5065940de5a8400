import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import type { Plugin } from 'vite';
import { offlineIcons } from '../../components/ui/offline-icons.ts';

interface IconSet {
  icons: Record<string, { body: string; width?: number; height?: number } | undefined>;
}

const id = 'virtual:offline-icons';
const require = createRequire(import.meta.url);

async function collect() {
  const found: [string, { body: string; width?: number; height?: number }][] = [];
  for (const [set, names] of Object.entries(offlineIcons)) {
    const { icons }: IconSet = JSON.parse(await readFile(require.resolve(`@iconify-json/${set}/icons.json`), 'utf8'));
    for (const name of names) {
      const icon = icons[name];
      if (!icon) throw new Error(`The icon set "${set}" has no icon "${name}".`);
      found.push([`${set}:${name}`, { body: icon.body, width: icon.width, height: icon.height }]);
    }
  }
  return Object.fromEntries(found);
}

/** Gives pages the few drawings they need out of icon sets that hold thousands. */
export function offlineIconsPlugin(): Plugin {
  return {
    name: 'offline-icons',
    resolveId: (source) => (source === id ? `\0${id}` : undefined),
    load: async (resolved) =>
      resolved === `\0${id}` ? `export default ${JSON.stringify(await collect())};` : undefined,
  };
}
