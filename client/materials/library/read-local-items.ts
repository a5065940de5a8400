import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { StorageNamespace } from '@/desktop/shared/status';
import { toLibraryItem } from '@/lib/materials/desktop-items';
import type { LibraryMaterialItem } from '@/lib/materials/library-items';
import type { CreationOrder } from '@/lib/materials/library-merge';

/** Enough to fill the largest window. */
const FIRST_PART_LENGTH = 60;
/** Larger parts would block the page and the host. */
const PART_LENGTH = 1000;

export interface LocalItemsRequest {
  readonly userId: string | null;
  readonly namespace: StorageNamespace;
  readonly sortOrder: CreationOrder;
  readonly signal: AbortSignal;
}

/** Yields all materials on this device in parts. The first part is small, so that it arrives soon. */
export async function* readLocalItems({
  userId,
  namespace,
  sortOrder,
  signal,
}: LocalItemsRequest): AsyncGenerator<readonly LibraryMaterialItem[]> {
  const bridge = getDesktopBridge();
  if (!bridge) {
    const { readPageItems } = await import('./page-library');
    const items = await readPageItems(userId);
    signal.throwIfAborted();
    yield items;
    return;
  }
  let offset = 0;
  for (let limit = FIRST_PART_LENGTH; ; limit = PART_LENGTH) {
    const materials = await bridge.materials.list({ sortOrder, offset, limit });
    signal.throwIfAborted();
    if (materials.some((material) => material.namespace !== namespace)) {
      throw new Error('Desktop account changed during loading');
    }
    yield materials.map(toLibraryItem);
    offset += materials.length;
    if (materials.length < limit) return;
  }
}
