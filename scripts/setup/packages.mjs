// Installs packages that are missing or differ from the lock file. Runs before any package is available.
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { root } from './root.mjs';

function packagesOf(file) {
  try {
    return JSON.parse(readFileSync(join(root, file), 'utf8')).packages ?? {};
  } catch {
    return {};
  }
}

/** Compares versions rather than file times, which a checkout renews. */
export function packagesAreInstalled() {
  const installed = packagesOf('node_modules/.package-lock.json');
  return Object.entries(packagesOf('package-lock.json')).every(
    ([path, { optional, version }]) => path === '' || optional || installed[path]?.version === version,
  );
}

const NATIVE_PACKAGE = 'better-sqlite3';

/** Reads the Node ABI version from the file. After loading a wrong package, the process couldn't load the right one. */
export function nativePackageFits(node = process.versions.modules) {
  const file = join(root, 'node_modules', NATIVE_PACKAGE, 'build/Release/better_sqlite3.node');
  return existsSync(file) && readFileSync(file).includes(`node_register_module_v${node}`);
}

function rebuildNativePackage() {
  console.log(`Rebuilding packages for Node.js ${process.versions.node}. This happens once and may take two minutes.`);
  rmSync(join(root, 'node_modules', NATIVE_PACKAGE, 'build'), { recursive: true, force: true });
  return npm('rebuild', NATIVE_PACKAGE) && nativePackageFits();
}

// Compiles native packages against the headers that came with Node: a download may be impossible, and npm may be set to
// the headers of another version.
function compilerEnvironment() {
  const prefix = resolve(process.execPath, '../..');
  const headers = existsSync(join(prefix, 'include/node/node.h')) ? { npm_config_nodedir: prefix } : {};
  return { ...process.env, ...headers };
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
  if (packagesAreInstalled() && (nativePackageFits() || rebuildNativePackage())) return;
  console.log('Installing packages. This happens once and takes one to two minutes.');
  if (npm('ci', '--include=dev') || npm('install', '--include=dev')) {
    if (nativePackageFits()) return;
    console.error(`${NATIVE_PACKAGE} was not compiled for Node.js ${process.versions.node}, which runs this script.`);
  } else console.error('Failed to install the packages. See the output of npm above.');
  process.exit(1);
}
