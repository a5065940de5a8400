/** The AI images stored on this device: the local part of the panel's list, and the copies of cloud results. */
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { DesktopMaterial } from '@/desktop/shared/materials';
import { getCloudImageName } from '@/lib/materials/kinds';
import { type AiGeneratorResult, useGeneratorStore } from '@/stores/generator';
import type { AccountScope } from '../account/account-scope';
import { importRemoteUrlToDesktopMaterial } from '../materials/import-material';
import { triggerRecentMaterialsUpdate } from '../materials/material-events';
import type { AiResultRecord } from './prediction-records';
import { getCloudId, resultCardFromMaterial } from './result-cards';

export interface LocalResultsPage {
  readonly items: readonly AiGeneratorResult[];
  /** A lower bound: later pages may hold more. */
  readonly total: number;
  readonly hasMore: boolean;
}

/** Lists the most recently made or used results first. Resolves to null when they can't be read. */
export async function loadLocalAiResults(offset: number, limit: number): Promise<LocalResultsPage | null> {
  const bridge = getDesktopBridge();
  if (!bridge) return null;
  try {
    const materials = await bridge.materials.list({ onlyAi: true, offset, limit: limit + 1 });
    const items = materials.slice(0, limit).map(resultCardFromMaterial);
    return { items, total: offset + materials.length, hasMore: materials.length > limit };
  } catch (error) {
    console.warn('[Desktop] Failed to load local AI results:', error);
    return null;
  }
}

export interface CopiedResult {
  readonly record: AiResultRecord;
  /** The copy on this device, if there is one. */
  readonly copy: DesktopMaterial | null;
}

/** Leaves out images deleted on this device, because the cloud may still list them. */
export async function findLocalCopies(records: readonly AiResultRecord[]): Promise<readonly CopiedResult[]> {
  const bridge = getDesktopBridge();
  if (!bridge) return records.map((record) => ({ record, copy: null }));
  const found = records.map(async (record): Promise<readonly CopiedResult[]> => {
    try {
      const copy = await bridge.sync.getMaterialByRemoteId(record.id);
      if (!copy && (await bridge.sync.isRemoteDeleted('material-delete', record.id))) return [];
      return [{ record, copy }];
    } catch (error) {
      console.warn('[Desktop] Failed to look for a local AI result:', error);
      return [{ record, copy: null }];
    }
  });
  return (await Promise.all(found)).flat();
}

const COPIES_AT_ONCE = 4;

interface PendingCopy {
  readonly record: AiResultRecord;
  readonly account: AccountScope;
}

/** Downloads the cloud's images to this device, a few at a time. */
export class LocalCopies {
  readonly #pending: PendingCopy[] = [];
  readonly #startedIds = new Set<string>();
  readonly #deletedIds = new Set<string>();
  #workers = 0;

  cacheCloudResultsLocally(results: readonly CopiedResult[], account: AccountScope): void {
    if (!getDesktopBridge()) return;
    for (const { record, copy } of results) {
      const isDone = copy && (copy.generationMeta || !record.generationMeta);
      if (isDone || this.#startedIds.has(record.id)) continue;
      this.#startedIds.add(record.id);
      this.#pending.push({ record, account });
    }
    while (this.#workers < Math.min(COPIES_AT_ONCE, this.#pending.length)) this.#runWorker();
  }

  /** Keeps a deleted image from being stored again, even if its download is in flight. */
  markDeleted(id: string): void {
    this.#deletedIds.add(id);
  }

  isDeleted(id: string): boolean {
    return this.#deletedIds.has(id);
  }

  async #runWorker(): Promise<void> {
    this.#workers += 1;
    for (let next = this.#pending.shift(); next; next = this.#pending.shift()) await this.#copy(next);
    this.#workers -= 1;
    if (this.#workers === 0) triggerRecentMaterialsUpdate();
  }

  async #copy({ record, account }: PendingCopy): Promise<void> {
    const { id } = record;
    const isWanted = () => account.isCurrent() && !this.#deletedIds.has(id);
    const material = isWanted() ? await saveLocalCopy(record, account) : null;
    if (!material) this.#startedIds.delete(id);
    else if (!isWanted() && account.isCurrent()) await deleteCopy(material);
  }
}

async function deleteCopy({ id }: DesktopMaterial): Promise<void> {
  try {
    await getDesktopBridge()?.materials.delete(id);
  } catch (error) {
    console.error('Failed to delete material:', error);
  }
}

/** Resolves to null when the copy fails. The card keeps showing the cloud's image either way. */
export async function saveLocalCopy(
  { id, url, generationMeta, createdAt, editSetId, iterationIdx }: AiResultRecord,
  account: AccountScope,
): Promise<DesktopMaterial | null> {
  try {
    const material = await importRemoteUrlToDesktopMaterial({
      remoteId: id,
      remoteKind: 'ai',
      remoteUrl: url,
      fileName: getCloudImageName('ai', id),
      nameWhenNew: generationMeta?.userDescription,
      generationMeta: generationMeta ?? null,
      createdAt,
      details: { ...(editSetId && { editSetId }), ...(typeof iterationIdx === 'number' && { iterationIdx }) },
      expectedNamespace: account.expectedNamespace,
    });
    if (material && account.isCurrent()) linkCard(id, material);
    return material;
  } catch (error) {
    if (account.isCurrent()) console.warn('[Desktop] Failed to cache AI result locally:', error);
    return null;
  }
}

function linkCard(cloudId: string, { id }: DesktopMaterial): void {
  const link = { desktopMaterialId: id, remoteId: cloudId };
  useGeneratorStore
    .getState()
    .setResults((cards) => cards.map((card) => (getCloudId(card) === cloudId ? { ...card, ...link } : card)));
}
