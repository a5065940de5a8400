// In a browser, an image is shown and worked on before the account has it and gives it an id. What was ordered for it
// until then is known by its former id, here and at the service.
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { StorageNamespace } from '@/desktop/shared/status';
import { hashText } from '@/lib/utils/hash-text';
import { isRecord } from '@/lib/utils/records';
import { readNote, writeNote } from './notes';

const NOTE = 'former-image-ids';
const MOST_IMAGES = 50;

export async function noteFormerImageId(owner: StorageNamespace, id: string, formerId: string): Promise<void> {
  const pairs = await readPairs(owner);
  const others = pairs.filter(([known]) => known !== id);
  const former = new Set([...getFormerIds(pairs, id), formerId]);
  await writeNote(owner, NOTE, JSON.stringify(Object.fromEntries([...others, [id, [...former]]].slice(-MOST_IMAGES))));
}

/**
 * The oldest first; several when the same file was brought in again. None when it has always had this one: the host waits
 * for the account's id before it has an image worked on.
 */
export async function findFormerImageIds(owner: StorageNamespace, id: string): Promise<readonly string[]> {
  return getDesktopBridge() ? [] : getFormerIds(await readPairs(owner), id);
}

/**
 * What an order calls the image with this id or address, before and after the account has it. Without a host, an address
 * may be the whole image.
 */
export async function nameForOrder(owner: StorageNamespace, source: string): Promise<string> {
  if (source.startsWith('data:')) return hashText(source);
  const [formerId = source] = await findFormerImageIds(owner, source);
  return formerId;
}

type Pairs = readonly (readonly [string, unknown])[];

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
