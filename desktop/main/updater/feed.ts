// Fetches the feed, which describes the newest version and its files. It must be signed by the publisher. The feed
// contains the digest of each file, so the signature also covers the files.
import { createPublicKey, verify } from 'node:crypto';
import { parseVersion } from '@/lib/desktop/compatibility';
import { isRecord, textOrNull } from '@/lib/utils/records';
import { fetchBytes, type UpdateFile } from './requests';

const MAX_FEED_BYTES = 1024 * 1024;

export interface FeedRelease {
  readonly version: string;
  readonly releaseName: string | null;
  readonly releaseDate: string | null;
  /** A text or a list, as in the feed. */
  readonly releaseNotes: unknown;
  /** Null when the release has no file for this system. */
  readonly file: UpdateFile | null;
}

export interface FeedOptions {
  readonly feedUrl: string;
  /** Null for stable versions. */
  readonly channel: string | null;
  /** The publisher's public key. */
  readonly updateKey: string;
  readonly stallTimeoutMs?: number;
}

export async function fetchRelease({ feedUrl, channel, updateKey, stallTimeoutMs }: FeedOptions): Promise<FeedRelease> {
  const url = new URL(`${feedUrl}/${channel ?? 'latest'}.json`);
  const signatureUrl = new URL(`${url.href}.sig`);
  const [feed, signature] = await Promise.all(
    [url, signatureUrl].map((documentUrl) => fetchBytes(documentUrl, MAX_FEED_BYTES, stallTimeoutMs)),
  );
  if (!feed || !signature || !isSignedBy(updateKey, feed, signature.toString())) {
    throw new Error('The update is not signed by the publisher of Glimbra, so it was rejected.');
  }
  return parseFeed(JSON.parse(feed.toString()), url);
}

function isSignedBy(updateKey: string, content: Buffer, signature: string): boolean {
  const key = createPublicKey({ key: { kty: 'OKP', crv: 'Ed25519', x: updateKey }, format: 'jwk' });
  return verify(null, content, key, Buffer.from(signature, 'base64'));
}

function parseFeed(feed: unknown, feedUrl: URL): FeedRelease {
  const { version, releaseName, releaseDate, releaseNotes, files } = isRecord(feed) ? feed : {};
  // The version is checked because it becomes the name of a folder.
  if (typeof version !== 'string' || !parseVersion(version) || !Array.isArray(files)) {
    throw new Error('The update server sent an invalid response. Please try again later.');
  }
  const file = files
    .filter(isRecord)
    .find(({ platform, arch }) => platform === process.platform && arch === process.arch);
  return {
    version,
    releaseName: textOrNull(releaseName),
    releaseDate: textOrNull(releaseDate),
    releaseNotes,
    file: file ? parseFile(file, feedUrl) : null,
  };
}

function parseFile({ path, size, sha512 }: Record<string, unknown>, feedUrl: URL): UpdateFile {
  if (typeof path !== 'string' || typeof size !== 'number' || typeof sha512 !== 'string') {
    throw new Error('The update server sent an invalid response. Please try again later.');
  }
  return { url: new URL(path, feedUrl), size, sha512: sha512.toLowerCase() };
}
