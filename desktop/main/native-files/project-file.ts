// Reads and writes project files in the host, for tools that work without a page. Pages use the same format.
import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto';
import {
  createEncryptionKey,
  IV_SIZE,
  packProjectFile,
  stringifyContents,
  TAG_SIZE,
  unpackProjectFile,
} from '@/lib/generator/project-file/layout';
import { normalizeData, PROJECT_FILE_VERSION, readData } from '@/lib/generator/project-file/normalize';
import type { ProjectFileContent, ProjectFileSource } from '@/lib/generator/project-file/types';
import { findExcess, MAX_STYLE_PARTS } from '@/lib/generator/style-limits';
import { dataUrlToBuffer } from './data-url';

const EXCESS = { layers: 'more layers', stops: 'a gradient with more colors' };

const ALGORITHM = 'aes-256-gcm';
// Without this length, Node would accept truncated authentication tags.
const OPTIONS = { authTagLength: TAG_SIZE };

export function saveGlimbraFileBuffer({ imageName, data: source }: ProjectFileSource): Buffer {
  const data = normalizeData(source);
  const imageHash = hashImage(data.imageDataUrl);
  const meta = { version: PROJECT_FILE_VERSION, createdAt: Date.now(), imageName, imageHash };
  return Buffer.from(packProjectFile(meta, encryptData(stringifyContents(data))).buffer);
}

export function loadGlimbraFileBuffer(bytes: Uint8Array): ProjectFileContent {
  const { meta, encryptedData } = unpackProjectFile(bytes);
  const data = readData(decryptData(encryptedData));
  const excess = findExcess(data.processingOptions);
  if (excess) throw new Error(`The file has ${EXCESS[excess]} than the editor can show (${MAX_STYLE_PARTS}).`);
  return { meta, data };
}

export function encryptData(text: string): Buffer {
  const iv = randomBytes(IV_SIZE);
  const cipher = createCipheriv(ALGORITHM, createEncryptionKey(), iv, OPTIONS);
  return Buffer.concat([iv, cipher.update(text, 'utf8'), cipher.final(), cipher.getAuthTag()]);
}

export function decryptData(bytes: Uint8Array): string {
  const decipher = createDecipheriv(ALGORITHM, createEncryptionKey(), bytes.subarray(0, IV_SIZE), OPTIONS);
  const tagStart = Math.max(IV_SIZE, bytes.length - TAG_SIZE);
  decipher.setAuthTag(bytes.subarray(tagStart));
  return Buffer.concat([decipher.update(bytes.subarray(IV_SIZE, tagStart)), decipher.final()]).toString('utf8');
}

function hashImage(dataUrl: string): string | undefined {
  try {
    return createHash('sha256').update(dataUrlToBuffer(dataUrl).buffer).digest('hex');
  } catch {
    return undefined;
  }
}
