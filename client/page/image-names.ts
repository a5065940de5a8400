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
  const others = (await readPairs(owner)).filter(([known]) => known !== id);
  const pairs = [...others, [id, formerId]].slice(-MOST_IMAGES);
  await writeNote(owner, NOTE, JSON.stringify(Object.fromEntries(pairs)));
}

/** Null when it has always had this one. The host waits for the account's id before it has an image worked on. */
export async function findFormerImageId(owner: StorageNamespace, id: string): Promise<string | null> {
  if (getDesktopBridge()) return null;
  const former = (await readPairs(owner)).find(([known]) => known === id)?.[1];
  return typeof former === 'string' ? former : null;
}

/**
 * What an order calls the image with this id or address, before and after the account has it. Without a host, an address
 * may be the whole image.
 */
export const nameForOrder = async (owner: StorageNamespace, source: string): Promise<string> =>
  source.startsWith('data:') ? hashText(source) : ((await findFormerImageId(owner, source)) ?? source);

async function readPairs(owner: StorageNamespace): Promise<readonly (readonly [string, unknown])[]> {
  try {
    const stored: unknown = JSON.parse((await readNote(owner, NOTE)) ?? '{}');
    return isRecord(stored) ? Object.entries(stored) : [];
  } catch {
    return []; // site data may be blocked
  }
}
