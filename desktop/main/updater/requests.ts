// The requests of the updater. They fail when the server stops responding or sends too much. Redirects are safe because
// the publisher's signature covers all files.
import { createHash } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { pipeline } from 'node:stream/promises';
import { getAppVersion } from '../configuration';
import { assertNoWebPage, readChunks } from '../read-response';

const STALL_TIMEOUT_MS = 30_000;

export interface UpdateFile {
  readonly url: URL;
  readonly size: number;
  /** In hexadecimal. */
  readonly sha512: string;
}

export interface DownloadOptions {
  readonly onProgress: (transferred: number) => void;
  readonly stallTimeoutMs?: number;
}

/** Fetches a whole document into memory. */
export async function fetchBytes(url: URL, maxBytes: number, stallTimeoutMs?: number): Promise<Buffer> {
  const chunks: Uint8Array[] = [];
  for await (const chunk of stream(url, maxBytes, stallTimeoutMs)) chunks.push(chunk);
  return Buffer.concat(chunks);
}

/** Use the file only once this has resolved: the digest is checked at the end. */
export async function downloadFile(
  { url, size, sha512 }: UpdateFile,
  path: string,
  { onProgress, stallTimeoutMs }: DownloadOptions,
): Promise<void> {
  const hash = createHash('sha512');
  let transferred = 0;
  async function* check(chunks: AsyncIterable<Uint8Array>) {
    for await (const chunk of chunks) {
      hash.update(chunk);
      transferred += chunk.length;
      onProgress(transferred);
      yield chunk;
    }
  }
  await pipeline(stream(url, size, stallTimeoutMs), check, createWriteStream(path, { flags: 'wx' }));
  if (hash.digest('hex') !== sha512) throw new Error('The downloaded update is damaged. Please try again.');
}

async function* stream(url: URL, maxBytes: number, stallTimeoutMs = STALL_TIMEOUT_MS): AsyncGenerator<Uint8Array> {
  const stall = new AbortController();
  const timer = setTimeout(() => {
    stall.abort(new Error('The update server isn’t responding. Please check your connection, or try again later.'));
  }, stallTimeoutMs);
  let size = 0;
  try {
    const response = await fetch(url, {
      credentials: 'omit',
      signal: stall.signal,
      headers: { 'User-Agent': `GlimbraDesktop/${getAppVersion()}` },
    });
    if (!response.ok) throw new Error(`The update server returned status ${response.status}. Please try again later.`);
    assertNoWebPage(response);
    for await (const chunk of readChunks(response, stall.signal)) {
      size += chunk.length;
      if (size > maxBytes) throw new Error('The update server sent more data than expected.');
      yield chunk;
      timer.refresh();
    }
  } catch (error) {
    stall.signal.throwIfAborted();
    // The message of `fetch` for a lost connection doesn't help users.
    throw error instanceof TypeError
      ? new Error('The update server can’t be reached. Please check your connection.', { cause: error })
      : error;
  } finally {
    clearTimeout(timer);
  }
}
