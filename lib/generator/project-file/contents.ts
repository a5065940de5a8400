// The slow part of a project file: its picture is hashed, written as text and encrypted.
import { createEncryptionKey, IV_SIZE, packProjectFile, unpackProjectFile } from './layout';
import { normalizeData, PROJECT_FILE_VERSION } from './normalize';
import type { ProjectFileContent, ProjectFileSource } from './types';

export interface MeasuredSource extends ProjectFileSource {
  /** Of the image; null when the page can't show it. */
  readonly size: { readonly width: number; readonly height: number } | null;
}

export async function writeProjectFile({ imageName, data, size }: MeasuredSource): Promise<Blob> {
  const meta = {
    version: PROJECT_FILE_VERSION,
    createdAt: Date.now(),
    imageName,
    imageWidth: size?.width,
    imageHeight: size?.height,
    // It only informs: an image that can't be read is saved without it.
    imageHash: await calculateImageHash(data.imageDataUrl).catch(() => undefined),
  };
  const file = packProjectFile(meta, await encrypt(JSON.stringify(data)));
  return new Blob([file], { type: 'application/octet-stream' });
}

export async function readProjectFile(file: Blob): Promise<ProjectFileContent> {
  const { meta, encryptedData } = unpackProjectFile(new Uint8Array(await file.arrayBuffer()));
  const text = await decrypt(encryptedData).catch(() => {
    throw new Error('Invalid file: decryption failed. The file may be corrupted.');
  });
  return { meta, data: normalizeData(JSON.parse(text)) };
}

/** SHA-256 of a base64 data URL's bytes, in lower-case hex. */
export async function calculateImageHash(dataUrl: string): Promise<string> {
  const payload = dataUrl.split(',')[1];
  if (!payload) throw new Error('Invalid data URL');
  const text = atob(payload);
  // `Uint8Array.from` takes seconds for a large picture.
  const bytes = new Uint8Array(text.length);
  for (let index = 0; index < text.length; index++) bytes[index] = text.charCodeAt(index);
  const hash = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes));
  return Array.from(hash, (byte) => byte.toString(16).padStart(2, '0')).join('');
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
