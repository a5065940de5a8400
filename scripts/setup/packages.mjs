// Installs the packages when they are missing or differ from the lock file. Runs before any package is there.
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { root } from './root.mjs';

function packagesOf(file) {
  try {
    return JSON.parse(readFileSync(join(root, file), 'utf8')).packages ?? {};
  } catch {
    return {};
  }
}

/** Compares versions, not file times: a checkout renews those. */
export function packagesAreInstalled() {
  const installed = packagesOf('node_modules/.package-lock.json');
  return Object.entries(packagesOf('package-lock.json')).every(
    ([path, { optional, version }]) => path === '' || optional || installed[path]?.version === version,
  );
}

// Native packages are compiled against the headers that came with Node, as a download may be impossible.
function compilerEnvironment() {
  const prefix = resolve(process.execPath, '../..');
  const headers = existsSync(join(prefix, 'include/node/node.h')) ? { npm_config_nodedir: prefix } : {};
  return { ...headers, ...process.env };
}

function npm(...args) {
  const { status } = spawnSync('npm', args, {
    cwd: root,
    env: compilerEnvironment(),
    shell: process.platform === 'win32',
    stdio: 'inherit',
  });
  return status === 0;
}

export function ensurePackages() {
  if (packagesAreInstalled()) return;
  console.log('Installing packages. This happens once and takes one to two minutes.');
  if (npm('ci', '--include=dev') || npm('install', '--include=dev')) return;
  console.error('The packages could not be installed; npm says why above.');
  process.exit(1);
}
