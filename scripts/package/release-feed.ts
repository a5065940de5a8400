// Creates the files with which a web server offers a version: the archive, the feed that names it, and its signature.
import { createHash, type KeyObject, sign } from 'node:crypto';
import { createReadStream, mkdirSync, statSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { getPrereleaseChannel } from '@/desktop/main/updater/update-client';
import { runProgram } from '@/desktop/shell/run-program';

export interface ReleaseFeedOptions {
  readonly folder: string;
  /** The output folder. */
  readonly feed: string;
  readonly version: string;
  readonly signingKey: KeyObject;
}

/**
 * Administrators may unpack the archive for all users of a computer, who can then run the files but not change them.
 * Otherwise the files would belong to whichever account there has the packing user's id.
 */
const FOR_ALL_USERS = ['--owner=0', '--group=0', '--mode=u+w,go=rX'];

export async function publishRelease({ folder, feed, version, signingKey }: ReleaseFeedOptions): Promise<void> {
  mkdirSync(feed, { recursive: true });
  const { platform, arch } = process;
  const path = `Glimbra-${version}-${platform}-${arch}.tar.gz`;
  const archive = join(feed, path);
  // `tar` runs in the feed's folder because the one in Git for Windows mistakes a path's drive letter for a host name.
  const rights = platform === 'linux' ? FOR_ALL_USERS : [];
  const args = ['-czf', path, ...rights, '-C', dirname(folder), basename(folder)];
  const result = await runProgram('tar', args, { folder: feed });
  if (result?.exitCode !== 0) throw new Error(`Failed to pack the folder. ${result?.errors ?? 'tar is missing.'}`);
  const hash = createHash('sha512');
  await pipeline(createReadStream(archive), hash);
  const file = { platform, arch, path, size: statSync(archive).size, sha512: hash.digest('hex') };
  const content = {
    version,
    releaseName: null,
    releaseDate: new Date().toISOString(),
    releaseNotes: null,
    files: [file],
  };
  const document = Buffer.from(JSON.stringify(content, null, 2));
  const name = `${getPrereleaseChannel(version) ?? 'latest'}.json`;
  writeFileSync(join(feed, name), document);
  writeFileSync(join(feed, `${name}.sig`), sign(null, document, signingKey).toString('base64'));
}
