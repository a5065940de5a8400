/** The images used or added last, on this device and in the cloud account. */
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { DesktopMaterial } from '@/desktop/shared/materials';
import { type StorageNamespace, toUserNamespace } from '@/desktop/shared/status';
import { effectiveLastUsedAt } from '@/lib/materials/desktop-items';
import { isDesktopMaterialId } from '@/lib/materials/material-url';
import {
  desktopMaterialToRecentItem,
  getRecentCloudId,
  type RecentMaterialItem,
  recentSortTime,
} from '@/lib/materials/recent-items';
import { isRecord, textOrNull } from '@/lib/utils/records';
import { lowPriorityFetch } from '../page/low-priority-fetch';
import { type CloudMaterialRecord, parseCloudMaterial } from '../sync/read-cloud-records';
import { cacheCloudMaterial, isDeletedHere } from './library/cache-cloud-materials';
import { triggerRecentMaterialsUpdate } from './material-events';
import type { RecentMaterialsOwner, RecentSource } from './recent-source';
import { touchMaterialLastUsed } from './touch-material';

type Items = readonly RecentMaterialItem[];

/** Loads more than are shown because some may have been deleted from the cloud. */
const LOCAL_LIMIT = 30;

const CACHE_FAILED = '[Desktop] Failed to cache recent cloud material:';

export function openRecentMaterials(owner: RecentMaterialsOwner, onItems: (items: Items) => void): RecentSource {
  if (getDesktopBridge()) return new RecentMaterials(owner, onItems);
  const opened = import('./page-recent-materials').then(
    ({ PageRecentMaterials }) => new PageRecentMaterials(owner, onItems),
  );
  return {
    load: async (signal) => (await opened).load(signal),
    loadLocal: async (signal) => (await opened).loadLocal(signal),
    removeDeleted: (deletedIds) => {
      opened.then((recent) => recent.removeDeleted(deletedIds)).catch(() => undefined); // reported by `load`
    },
  };
}

class RecentMaterials implements RecentSource {
  readonly #namespace: StorageNamespace;
  readonly #hasCloud: boolean;
  readonly #onItems: (items: Items) => void;
  /** The last results from the cloud and from this device. */
  #cloudItems: Items = [];
  #local: readonly DesktopMaterial[] = [];

  constructor({ userId, hasCloudSubscription }: RecentMaterialsOwner, onItems: (items: Items) => void) {
    this.#namespace = toUserNamespace(userId);
    this.#hasCloud = userId !== null && hasCloudSubscription;
    this.#onItems = onItems;
  }

  /** Also copies the cloud's images to this device. */
  async load(signal: AbortSignal): Promise<void> {
    const cloudList = this.#hasCloud ? readCloudList(this.#namespace, signal) : [];
    await this.loadLocal(signal);
    const bridge = getDesktopBridge();
    const records = await cloudList;
    if (signal.aborted || !bridge || records.length === 0) return;

    const copies = await Promise.all(records.map(({ id }) => bridge.sync.getMaterialByRemoteId(id)));
    const found = await Promise.all(records.map((record, index) => toKnownItem(record, copies[index])));
    if (signal.aborted) return;
    this.#show(found);

    const cached = await Promise.all(
      records.map(async (record, index) => {
        if (found[index] === null) return null;
        // An existing copy keeps its file name.
        const filename = copies[index]?.originalName ?? record.filename;
        const material = await cacheCloudMaterial({ ...record, filename }, this.#namespace, signal, CACHE_FAILED);
        if (material === 'deleted') return null;
        return material ? desktopMaterialToRecentItem(material) : cloudRecentToItem(record);
      }),
    );
    if (!signal.aborted) this.#show(cached);
  }

  async loadLocal(signal: AbortSignal): Promise<void> {
    const listed = (await getDesktopBridge()?.materials.list({ limit: LOCAL_LIMIT })) ?? [];
    if (signal.aborted) return;
    this.#local = listed.filter(({ namespace }) => namespace === this.#namespace);
    this.#show(this.#cloudItems);
  }

  removeDeleted(deletedIds: ReadonlySet<string>): void {
    const isLeft = (id: string, cloudId: string | null | undefined) =>
      !deletedIds.has(id) && !deletedIds.has(cloudId ?? '');
    this.#cloudItems = this.#cloudItems.filter(({ id, desktopRemoteId }) => isLeft(id, desktopRemoteId));
    this.#local = this.#local.filter(({ id, remoteId }) => isLeft(id, remoteId));
  }

  #show(cloud: readonly (RecentMaterialItem | null)[]): void {
    this.#cloudItems = cloud.filter((item) => item !== null);
    this.#onItems(join(this.#cloudItems, this.#local));
  }
}

/** Records on this device and in the cloud that an image was used. */
export async function markRecentMaterialUsed(item: RecentMaterialItem): Promise<void> {
  // The cloud has its own list, which other devices also show.
  const touchedId = getRecentCloudId(item) ?? item.id;
  if (!isDesktopMaterialId(touchedId)) touchMaterialLastUsed(touchedId, item.type, { skipRefresh: true });
  try {
    if (isDesktopMaterialId(item.id)) await getDesktopBridge()?.materials.touch(item.id);
  } catch (error) {
    console.error('Failed to update Desktop material lastUsedAt:', error);
  }
  triggerRecentMaterialsUpdate();
}

async function readCloudList(
  expectedNamespace: StorageNamespace,
  signal: AbortSignal,
): Promise<readonly CloudMaterialRecord[]> {
  try {
    const response = await lowPriorityFetch('/api/materials/recent?limit=10', { expectedNamespace, signal });
    if (!response.ok) return [];
    const body: unknown = await response.json();
    const list: readonly unknown[] = isRecord(body) && Array.isArray(body.materials) ? body.materials : [];
    return list.map(parseCloudMaterial).filter((record) => record !== null);
  } catch (error) {
    if (!signal.aborted) console.error('Failed to load Desktop cloud recent materials:', error);
    return [];
  }
}

/** Resolves to null for an image that the user has deleted on this device. */
async function toKnownItem(
  record: CloudMaterialRecord,
  copy: DesktopMaterial | null | undefined,
): Promise<RecentMaterialItem | null> {
  if (copy) return desktopMaterialToRecentItem(copy);
  return (await isDeletedHere(record.id)) ? null : cloudRecentToItem(record);
}

function cloudRecentToItem({ details, ...record }: CloudMaterialRecord): RecentMaterialItem {
  const { id, imageUrl, type, displayName, lastUsedAt, createdAt, mimeType } = record;
  const editSetId = textOrNull(details.editSetId);
  return { id, imageUrl, type, displayName, lastUsedAt, createdAt, mimeType, editSetId };
}

/**
 * Adds local images that were never uploaded, and those used after the list's oldest entry, because that use may not
 * have reached the cloud yet. All others were deleted in the cloud, or are too old for its list.
 */
function join(cloud: Items, local: readonly DesktopMaterial[]): Items {
  if (cloud.length === 0) return local.map(desktopMaterialToRecentItem);
  const oldest = Math.min(...cloud.map(recentSortTime));
  const others = local.filter(
    (material) => !material.remoteId || (effectiveLastUsedAt(material) ?? Number.NEGATIVE_INFINITY) > oldest,
  );
  return [...cloud, ...others.map(desktopMaterialToRecentItem)];
}
