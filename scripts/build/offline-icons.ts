import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { fileURLToPath } from 'node:url';
import { type Plugin, runnerImport } from 'vite';
import { offlineIcons } from '../../components/ui/offline-icons.ts';

interface IconSet {
  icons: Record<string, { body: string; width?: number; height?: number } | undefined>;
}

const id = 'virtual:offline-icons';
const require = createRequire(import.meta.url);

const platforms = fileURLToPath(new URL('../../lib/generator/presets/platform-names.ts', import.meta.url));

async function collect(watch: (file: string) => void) {
  const { module, dependencies } =
    await runnerImport<typeof import('../../lib/generator/presets/platform-names')>(platforms);
  dependencies.forEach(watch);
  const names = [
    ...Object.entries(offlineIcons).flatMap(([set, icons]) => icons.map((icon) => `${set}:${icon}`)),
    ...Object.values(module.PLATFORM_ICON_NAMES),
  ];
  const found: [string, { body: string; width?: number; height?: number }][] = [];
  for (const set of new Set(names.map((name) => name.slice(0, name.indexOf(':'))))) {
    const { icons }: IconSet = JSON.parse(await readFile(require.resolve(`@iconify-json/${set}/icons.json`), 'utf8'));
    for (const name of names.filter((candidate) => candidate.startsWith(`${set}:`))) {
      const icon = icons[name.slice(set.length + 1)];
      if (!icon) throw new Error(`There is no icon "${name}".`);
      found.push([name, { body: icon.body, width: icon.width, height: icon.height }]);
    }
  }
  return Object.fromEntries(found);
}

/** Provides the icons that pages use as a virtual module, without the thousands of others in their icon sets. */
export function offlineIconsPlugin(): Plugin {
  return {
    name: 'offline-icons',
    resolveId: (source) => (source === id ? `\0${id}` : undefined),
    async load(resolved) {
      if (resolved !== `\0${id}`) return;
      return `export default ${JSON.stringify(await collect((file) => this.addWatchFile(file)))};`;
    },
  };
}
