// In a browser, images can be used before they are uploaded and get their cloud id. Orders placed until then refer to
// an image by its former id, both in the page and in the service.
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { StorageNamespace } from '@/desktop/shared/status';
import { hashText } from '@/lib/utils/hash-text';
import { isRecord } from '@/lib/utils/records';
import { findMaterial } from '../materials/find-material';
import { readNote, writeNote } from './notes';

const NOTE = 'former-image-ids';
const MAX_IMAGES = 50;

export async function noteFormerImageId(owner: StorageNamespace, id: string, formerId: string): Promise<void> {
  const pairs = await readPairs(owner);
  const others = pairs.filter(([known]) => known !== id);
  const former = new Set([...getFormerIds(pairs, id), formerId]);
  await writeNote(owner, NOTE, JSON.stringify(Object.fromEntries([...others, [id, [...former]]].slice(-MAX_IMAGES))));
}

/** Finds the other ids by which earlier orders may refer to the image, oldest first. */
export async function findOtherImageIds(owner: StorageNamespace, id: string): Promise<readonly string[]> {
  const bridge = getDesktopBridge();
  if (!bridge) return getFormerIds(await readPairs(owner), id);
  // While the cloud sync is off, orders contain the image's id on this device.
  const material = (await findMaterial(id)) ?? (await bridge.sync.getMaterialByRemoteId(id));
  return [material?.id, material?.remoteId]
    .filter((other) => typeof other === 'string')
    .filter((other) => other !== id);
}

/**
 * Returns the name by which orders refer to an image, the same before and after its upload. `source` is an id or a URL;
 * without a host, it may be a data URL that contains the whole image.
 */
export async function getOrderImageName(owner: StorageNamespace, source: string): Promise<string> {
  if (source.startsWith('data:')) return hashText(source);
  const [formerId = source] = getDesktopBridge() ? [] : getFormerIds(await readPairs(owner), source);
  return formerId;
}

type Pairs = readonly (readonly [string, unknown])[];

/** There are several when the same file was imported again. */
const getFormerIds = (pairs: Pairs, id: string): readonly string[] =>
  [pairs.find(([known]) => known === id)?.[1]].flat().filter((former) => typeof former === 'string');

async function readPairs(owner: StorageNamespace): Promise<Pairs> {
  try {
    const stored: unknown = JSON.parse((await readNote(owner, NOTE)) ?? '{}');
    return isRecord(stored) ? Object.entries(stored) : [];
  } catch {
    return []; // site data may be blocked
  }
}
