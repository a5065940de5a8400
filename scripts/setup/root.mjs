import { dirname, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

const NEEDED = [20, 18];

// Each script passes here first, and nothing before may need a newer Node.
const [major, minor] = process.versions.node.split('.').map(Number);
if (major < NEEDED[0] || (major === NEEDED[0] && minor < NEEDED[1])) {
  console.error(`Glimbra needs Node.js ${NEEDED.join('.')} or later. This is ${process.versions.node}.`);
  process.exit(1);
}

/** The project's folder. */
export const root = resolve(dirname(fileURLToPath(import.meta.url)), '../..');
