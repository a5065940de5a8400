// Work that a test interrupts. Each function runs in a separate process, which is killed halfway, and prints a line for
// everything that the store has reported as done.
import { randomBytes } from 'node:crypto';
import { writeSync } from 'node:fs';
import { setTimeout } from 'node:timers/promises';
import { createTestSnapshot, openTestStore } from './test-store';

export const DELETABLE_IMAGES = 40;
export const HISTORY_LENGTH = 10;

const print = (text: string) => writeSync(1, `${text}\n`);
/** Keeps the process alive until it is killed: the work may end earlier on a busy machine. */
const stayAlive = () => setTimeout(10_000);

export async function importImages(folder: string): Promise<void> {
  const store = await openTestStore(folder);
  for (;;) {
    const bytes = randomBytes(400_000);
    const imports = [
      store.importMaterialBytes(bytes, { fileName: 'a.png' }),
      store.importMaterialBytes(bytes, { fileName: 'a.png', kind: 'ai' }),
    ];
    await Promise.all(imports.map(async (material) => print((await material).id)));
  }
}

/** Each image has a cloud id and a long history, so that deleting it takes many changes. */
export async function deleteImages(folder: string): Promise<void> {
  const store = await openTestStore(folder);
  const ids: string[] = [];
  for (let index = 0; index < DELETABLE_IMAGES; index++) {
    const remoteId = `cloud_${index}`;
    const image = { data: Buffer.from(remoteId), remoteId, remoteKind: 'ai', remoteUrl: remoteId } as const;
    const { id } = await store.importRemoteMaterial(image);
    for (let entry = 0; entry < HISTORY_LENGTH; entry++) {
      store.createHistorySnapshot(null, createTestSnapshot({ currentAiImageId: id, selectedPresets: [`${entry}`] }));
    }
    ids.push(id);
  }
  for (const id of ids) {
    await store.deleteMaterial(id);
    print(id);
  }
  await stayAlive();
}

/** Prints a line at the start because the process is killed before the end. */
export async function migrate(folder: string): Promise<void> {
  print('begin');
  await openTestStore(folder);
  await stayAlive();
}
