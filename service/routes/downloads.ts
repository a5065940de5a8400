// Downloads for installed applications: the version policy, updates, and the models for background removal.
import { createReadStream } from 'node:fs';
import { realpath, stat } from 'node:fs/promises';
import { extname, join, sep } from 'node:path';
import { type Call, Reply } from '../server/call';
import { notFound } from '../server/refusal';
import { open, type Route } from '../server/routes';

export const downloadRoutes: readonly Route[] = [
  open('GET', '/api/desktop/compatibility', ({ state: { versionPolicy } }) => ({
    schemaVersion: 1,
    minimumVersion: versionPolicy.isAnnounced ? versionPolicy.minimumVersion : null,
  })),
  open('GET', '/updates/stable/*file', ({ state, params }: Call) => serveFile(state.options.feed, params.file)),
  open('GET', '/models/*file', ({ state, params }: Call) => serveFile(state.options.models, params.file)),
];

async function serveFile(folder: string | null, file = ''): Promise<Reply> {
  const path = folder && (await findFile(folder, file));
  if (!path) throw notFound('There is no such file.');
  const { size } = await stat(path);
  return new Reply(createReadStream(path), {
    'Content-Type': extname(path) === '.json' ? 'application/json' : 'application/octet-stream',
    'Content-Length': String(size),
  });
}

/** Null for files outside the folder, even when a symbolic link within it leads to them. */
async function findFile(folder: string, file: string): Promise<string | null> {
  try {
    const path = await realpath(join(folder, decodeURIComponent(file)));
    return path.startsWith((await realpath(folder)) + sep) && (await stat(path)).isFile() ? path : null;
  } catch {
    return null;
  }
}
