import { dirname, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

const NEEDED = [20, 18];

// Each script imports this module first. Code that runs earlier must also work in older versions of Node.
const [major, minor] = process.versions.node.split('.').map(Number);
if (major < NEEDED[0] || (major === NEEDED[0] && minor < NEEDED[1])) {
  console.error(`Glimbra needs Node.js ${NEEDED.join('.')} or later. This is ${process.versions.node}.`);
  process.exit(1);
}

export const root = resolve(dirname(fileURLToPath(import.meta.url)), '../..');
