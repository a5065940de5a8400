// Reads and writes the contents of project files. This is slow: it hashes, encodes and encrypts the image.
import { sha256Hex } from '@/lib/utils/hash-text';
import { fetchFile, readAsDataUrl } from '@/lib/utils/image/data-url';
import { decodeDataUrl } from '@/lib/utils/image/decode-data-url';
import { createEncryptionKey, IV_SIZE, packProjectFile, stringifyContents, unpackProjectFile } from './layout';
import { normalizeData, PROJECT_FILE_VERSION, readData } from './normalize';
import type { EditedProjectFile, OpenedProjectFile, ProjectFileContent } from './types';

interface ImageSize {
  readonly width: number;
  readonly height: number;
}

export interface MeasuredProjectFile extends EditedProjectFile {
  /** Null for PNG images, whose bytes contain the size, and for images that the page can't show. */
  readonly size: ImageSize | null;
}

export async function writeProjectFile({
  imageName,
  settings,
  image,
  size,
}: MeasuredProjectFile): Promise<Uint8Array<ArrayBuffer>> {
  const imageDataUrl = typeof image === 'string' ? image : await readAsDataUrl(image);
  const data = normalizeData({ ...settings, imageDataUrl });
  // Size and hash are only informative: an image that can't be read is saved without them.
  const bytes = await readImage(image).catch(() => null);
  const { width, height } = size ?? (bytes && readPngSize(bytes)) ?? {};
  const meta = {
    version: PROJECT_FILE_VERSION,
    createdAt: Date.now(),
    imageName,
    imageWidth: width,
    imageHeight: height,
    imageHash: bytes ? await sha256Hex(bytes) : undefined,
  };
  return packProjectFile(meta, await encrypt(stringifyContents(data)));
}

async function readImage(image: Blob | string): Promise<Uint8Array<ArrayBuffer>> {
  return typeof image === 'string' ? readPayload(image) : new Uint8Array(await image.arrayBuffer());
}

/** A PNG's first block, which follows its signature, begins with width and height. */
function readPngSize(bytes: Uint8Array): ImageSize | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const isPng = bytes.length >= 24 && view.getUint32(0) === 0x89504e47 && view.getUint32(12) === 0x49484452;
  return isPng ? { width: view.getUint32(16), height: view.getUint32(20) } : null;
}

export async function openProjectFile(file: Blob | Uint8Array<ArrayBuffer>): Promise<OpenedProjectFile> {
  const { meta, data } = await readProjectFile(file);
  const { imageDataUrl, ...settings } = data;
  const image = await fetchFile(imageDataUrl);
  return { meta, settings, image: { bytes: new Uint8Array(await image.arrayBuffer()), type: image.type } };
}

export async function readProjectFile(file: Blob | Uint8Array<ArrayBuffer>): Promise<ProjectFileContent> {
  const bytes = file instanceof Blob ? new Uint8Array(await file.arrayBuffer()) : file;
  const { meta, encryptedData } = unpackProjectFile(bytes);
  const text = await decrypt(encryptedData).catch(() => {
    throw new Error('Invalid file: decryption failed. The file may be corrupted.');
  });
  return { meta, data: readData(text) };
}

/** SHA-256 of a base64 data URL's bytes, in lower-case hex. */
export const calculateImageHash = async (dataUrl: string): Promise<string> => sha256Hex(readPayload(dataUrl));

function readPayload(dataUrl: string): Uint8Array<ArrayBuffer> {
  if (!/^[^,]*,./s.test(dataUrl.slice(0, 1000))) throw new Error('Invalid data URL');
  return decodeDataUrl(dataUrl);
}

const importKey = (usage: 'encrypt' | 'decrypt') =>
  crypto.subtle.importKey('raw', createEncryptionKey(), 'AES-GCM', false, [usage]);

async function encrypt(text: string): Promise<Uint8Array> {
  const iv = crypto.getRandomValues(new Uint8Array(IV_SIZE));
  const key = await importKey('encrypt');
  const encrypted = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, key, new TextEncoder().encode(text));
  const bytes = new Uint8Array(IV_SIZE + encrypted.byteLength);
  bytes.set(iv);
  bytes.set(new Uint8Array(encrypted), IV_SIZE);
  return bytes;
}

async function decrypt(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  const key = await importKey('decrypt');
  const iv = bytes.subarray(0, IV_SIZE);
  const text = await crypto.subtle.decrypt({ name: 'AES-GCM', iv }, key, bytes.subarray(IV_SIZE));
  return new TextDecoder().decode(text);
}
