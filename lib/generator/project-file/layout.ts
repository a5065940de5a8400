// The bytes of a project file: "GLMB", version, two reserved bytes; then two sections, each with its length before it.
// The first is plain JSON about the file, the second the encrypted contents. Numbers are little-endian.
import { ENCRYPTION_KEY_HEX } from '@/config/project-file-key';
import { normalizeMeta } from './normalize';
import type { ProjectFileData, ProjectFileMeta } from './types';

const MAGIC = 'GLMB';
const MAJOR_VERSION = 1;
const LENGTH_SIZE = 4;
/** Magic, version, reserved bytes and the length of the first section. */
const HEADER_SIZE = 12;
/** The encrypted section begins with its random initialisation vector. */
export const IV_SIZE = 12;
export const TAG_SIZE = 16;
const CHUNK_LENGTH = 2 ** 20;

export const createEncryptionKey = (): Uint8Array<ArrayBuffer> =>
  Uint8Array.from(ENCRYPTION_KEY_HEX.match(/../g) ?? [], (pair) => Number.parseInt(pair, 16));

/**
 * Converts the contents to JSON. The image is written in chunks, because `JSON.stringify` crashes the page when it gets
 * hundreds of megabytes at once.
 */
export function stringifyContents({ imageDataUrl, ...settings }: ProjectFileData): string {
  let escapedUrl = '';
  for (let start = 0; start < imageDataUrl.length; start += CHUNK_LENGTH) {
    escapedUrl += JSON.stringify(imageDataUrl.slice(start, start + CHUNK_LENGTH)).slice(1, -1);
  }
  return `${JSON.stringify(settings).slice(0, -1)},"imageDataUrl":"${escapedUrl}"}`;
}

export function packProjectFile(meta: ProjectFileMeta, encryptedData: Uint8Array): Uint8Array<ArrayBuffer> {
  const metaBytes = new TextEncoder().encode(JSON.stringify(meta));
  const dataStart = HEADER_SIZE + metaBytes.length + LENGTH_SIZE;
  const file = new Uint8Array(dataStart + encryptedData.length);
  const view = new DataView(file.buffer);
  file.set(new TextEncoder().encode(MAGIC));
  view.setUint8(4, MAJOR_VERSION);
  view.setUint32(HEADER_SIZE - LENGTH_SIZE, metaBytes.length, true);
  file.set(metaBytes, HEADER_SIZE);
  view.setUint32(dataStart - LENGTH_SIZE, encryptedData.length, true);
  file.set(encryptedData, dataStart);
  return file;
}

/** Checks everything that can be checked without the key. Bytes after the last section are ignored. */
export function unpackProjectFile<Memory extends ArrayBufferLike>(
  file: Uint8Array<Memory>,
): { readonly meta: ProjectFileMeta; readonly encryptedData: Uint8Array<Memory> } {
  if (file.length < HEADER_SIZE) throw new Error('Invalid file: too small');
  const view = new DataView(file.buffer, file.byteOffset, file.byteLength);
  if (new TextDecoder().decode(file.slice(0, MAGIC.length)) !== MAGIC) {
    throw new Error('Invalid file: not an glimbra file');
  }
  const [major, minor] = [view.getUint8(4), view.getUint8(5)];
  if (major > MAJOR_VERSION) {
    throw new Error(`Unsupported file version: ${major}.${minor}. Please update the application.`);
  }
  const metaEnd = HEADER_SIZE + view.getUint32(HEADER_SIZE - LENGTH_SIZE, true);
  if (metaEnd > file.length) throw new Error('Invalid file: meta section truncated');
  const meta = normalizeMeta(parseJsonBytes(file.subarray(HEADER_SIZE, metaEnd)));
  const dataStart = metaEnd + LENGTH_SIZE;
  if (dataStart > file.length) throw new Error('Invalid file: data length missing');
  const dataEnd = dataStart + view.getUint32(metaEnd, true);
  if (dataEnd > file.length) throw new Error('Invalid file: data section truncated');
  return { meta, encryptedData: file.subarray(dataStart, dataEnd) };
}

const parseJsonBytes = (bytes: Uint8Array): unknown => JSON.parse(new TextDecoder().decode(bytes));
