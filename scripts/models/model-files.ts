// Creates the model files that the application downloads, for the stand-in service and for tests.
import { randomUUID } from 'node:crypto';
import { mkdir, open, rename } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { BACKGROUND_REMOVAL_MODEL } from '@/lib/background-removal/model';
import { writeDepthNetwork, writeMattingNetwork, writeRefinerNetwork } from './networks';
import { createPaddingHeader } from './onnx';

const WRITERS: Readonly<Record<string, () => Uint8Array<ArrayBuffer>>> = {
  depth: writeDepthNetwork,
  matting: writeMattingNetwork,
  refiner: writeRefinerNetwork,
};

/**
 * Creates the model files and resolves to their folder. After a change to a network, copy its new digest from the
 * failing test beside this file to `config/deployment.ts`.
 */
export async function ensureModelFiles(folder = resolve('node_modules/.cache/models')): Promise<string> {
  for (const { id, objectKey, bytes } of BACKGROUND_REMOVAL_MODEL.files) {
    const write = WRITERS[id];
    if (!write) throw new Error(`There is no network for ${id}`);
    await writeModelFile(join(folder, objectKey), write(), bytes);
  }
  return folder;
}

async function writeModelFile(path: string, network: Uint8Array<ArrayBuffer>, size: number): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  const temporary = `${path}.${randomUUID()}`;
  const file = await open(temporary, 'w');
  try {
    await file.writeFile(network);
    await file.writeFile(createPaddingHeader(network.length, size));
    await file.truncate(size); // appends zeros, which take no space on the disk
  } finally {
    await file.close();
  }
  await rename(temporary, path);
}
