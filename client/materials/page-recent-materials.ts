/** The images used or added last, for pages without a host: from their own database and the cloud account. */
import { type StorageNamespace, toUserNamespace } from '@/desktop/shared/status';
import { getMaterialName } from '@/lib/materials/library-texts';
import type { RecentMaterialItem } from '@/lib/materials/recent-items';
import { removeExtension } from '@/lib/utils/file-name';
import { lowPriorityFetch } from '../page/low-priority-fetch';
import {
  type AiImageMetadataRecord,
  getRecentAIImageMetadata,
  getRecentUploadedImages,
  type UploadedImageRecord,
} from '../page-db/materials-db';
import { type CloudItem, parseCloudPage } from './library/cloud-lists';
import { copyAiImages, getCopyUrl } from './page-copies';
import type { RecentMaterialsOwner, RecentSource } from './recent-source';

type Items = readonly RecentMaterialItem[];

const LOCAL_LIMIT = 30;
const AI_LIMIT = 10;

interface LocalImages {
  readonly uploaded: readonly UploadedImageRecord[];
  /** Copies of cloud images, for when the cloud can't be reached. */
  readonly ai: Items;
}

export class PageRecentMaterials implements RecentSource {
  readonly #userId: string | null;
  readonly #hasCloud: boolean;
  readonly #onItems: (items: Items) => void;
  /** The last results from the cloud and from this page's database. */
  #cloud: readonly CloudItem[] | null = null;
  #local: LocalImages = { uploaded: [], ai: [] };
  /** Images that were moved from this page to the account, whose list doesn't include them yet. */
  #moving: readonly UploadedImageRecord[] = [];

  constructor({ userId, hasCloudSubscription }: RecentMaterialsOwner, onItems: (items: Items) => void) {
    this.#userId = userId;
    this.#hasCloud = userId !== null && hasCloudSubscription;
    this.#onItems = onItems;
  }

  async load(signal: AbortSignal): Promise<void> {
    const cloudList = this.#hasCloud ? readCloudList(toUserNamespace(this.#userId), signal) : null;
    // The cloud's images are shown even when the page's database fails.
    const reading = this.loadLocal(signal);
    const [cloud] = await Promise.all([cloudList, reading.catch(() => undefined)]);
    if (cloud && !signal.aborted) {
      this.#cloud = cloud;
      this.#moving = [];
      this.#show();
      const records = cloud.map(({ record }) => record);
      if (this.#userId) void copyAiImages(records, this.#userId);
    }
    await reading;
  }

  async loadLocal(signal: AbortSignal): Promise<void> {
    const [uploaded, ai] = await Promise.all([
      getRecentUploadedImages(LOCAL_LIMIT, this.#userId),
      getRecentAIImageMetadata(LOCAL_LIMIT, this.#userId),
    ]);
    const downloaded = ai.filter(({ syncStatus }) => syncStatus === 'synced').slice(0, AI_LIMIT);
    const items = await Promise.all(downloaded.map(toAiItem));
    if (signal.aborted) return;
    const storedIds = new Set(uploaded.map(({ id }) => id));
    const gone = [...this.#local.uploaded, ...this.#moving].filter(({ id }) => !storedIds.has(id));
    this.#moving = this.#hasCloud ? gone : [];
    this.#local = { uploaded, ai: items.filter((item) => item !== null) };
    this.#show();
  }

  removeDeleted(deletedIds: ReadonlySet<string>): void {
    this.#cloud = this.#cloud?.filter(({ record }) => !deletedIds.has(record.id)) ?? null;
    const { uploaded, ai } = this.#local;
    this.#local = {
      uploaded: uploaded.filter(({ id }) => !deletedIds.has(id)),
      ai: ai.filter(({ id }) => !deletedIds.has(id)),
    };
    this.#moving = this.#moving.filter(({ id }) => !deletedIds.has(id));
  }

  #show(): void {
    const { uploaded, ai } = this.#local;
    // A guest's image may be in the account as well.
    const cloudHashes = new Set(this.#cloud?.map(({ item }) => ('fileHash' in item && item.fileHash) || null));
    const onlyHere = [...uploaded, ...this.#moving].filter(({ fileHash }) => !fileHash || !cloudHashes.has(fileHash));
    // The cloud's list replaces this page's copies of AI images: any that it lacks were deleted there, or are too old.
    const others = this.#cloud?.map(cloudRecentToItem) ?? ai;
    this.#onItems([...others, ...onlyHere.map(toUploadedItem)]);
  }
}

async function readCloudList(
  expectedNamespace: StorageNamespace,
  signal: AbortSignal,
): Promise<readonly CloudItem[] | null> {
  try {
    const response = await lowPriorityFetch('/api/materials/recent?limit=10', { expectedNamespace, signal });
    return response.ok ? parseCloudPage(await response.json(), 'all').items : null;
  } catch (error) {
    if (!signal.aborted) console.error('Failed to load cloud recent materials:', error);
    return null;
  }
}

function cloudRecentToItem({ item, record }: CloudItem): RecentMaterialItem {
  const { id, imageUrl, type, lastUsedAt, createdAt, mimeType } = record;
  const displayName = getMaterialName(item);
  return { id, imageUrl, type, displayName, lastUsedAt, createdAt, mimeType, editSetId: item.editSetId ?? null };
}

function toUploadedItem(image: UploadedImageRecord): RecentMaterialItem {
  const { id, imageUrl, displayName, filename, lastUsedAt, createdAt, mimeType } = image;
  return {
    id,
    imageUrl,
    type: 'uploaded',
    lastUsedAt: lastUsedAt ?? createdAt,
    createdAt,
    displayName: displayName || removeExtension(filename) || null,
    mimeType,
  };
}

async function toAiItem(image: AiImageMetadataRecord): Promise<RecentMaterialItem | null> {
  const { id, createdAt, editSetId, displayName, prompt } = image;
  const imageUrl = await getCopyUrl(id);
  if (!imageUrl) return null;
  return { id, imageUrl, type: 'ai', createdAt, editSetId, displayName: displayName || prompt?.slice(0, 50) || null };
}
