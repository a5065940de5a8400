import type { Plugin } from 'vite';

const PACKAGES = ['@jellybrick/dbus-next', 'better-sqlite3', 'ws', 'x11'];
const PREFIX = '\0require:';

/**
 * Loads these CommonJS packages in the built host by `require`, so that the window opens sooner: `import` takes three
 * times as long.
 */
export function requiredPackagesPlugin(): Plugin {
  return {
    name: 'required-packages',
    apply: 'build',
    applyToEnvironment: ({ name }) => name === 'host',
    enforce: 'pre',
    resolveId(id, importer) {
      if (!PACKAGES.includes(id)) return null;
      return importer?.startsWith(PREFIX) ? { id, external: true } : PREFIX + id;
    },
    load(id) {
      if (!id.startsWith(PREFIX)) return null;
      return `module.exports = require(${JSON.stringify(id.slice(PREFIX.length))});`;
    },
  };
}
