/** Window events that tell panels when to reload their own lists of materials. */
import type { CloudMaterialKind } from '@/desktop/shared/materials';

export const RECENT_MATERIALS_UPDATE_EVENT = 'recent-materials-update';
/** The service has made images: lists that include cloud images have to be loaded again. */
export const MATERIALS_UPDATED_EVENT = 'materials-updated';
export const MATERIAL_SELECTED_EVENT = 'material-selected';
export const MATERIAL_DELETED_EVENT = 'material-deleted';
export const MATERIAL_RENAMED_EVENT = 'material-renamed';
/** An image that only the page had is now stored under another id, mostly in the account. */
export const MATERIAL_STORED_EVENT = 'material-stored';

export interface SelectedMaterial {
  readonly id: string;
  readonly type: CloudMaterialKind;
  readonly imageUrl: string;
  readonly displayName?: string | null;
  readonly editSetId?: string | null;
  /** The cloud id of a material that is stored on this device. */
  readonly desktopRemoteId?: string | null;
}

export interface DeletedMaterial {
  readonly id: string;
  readonly type: CloudMaterialKind;
  /** The id of the copy on this device, when `id` is the cloud id. */
  readonly localId?: string;
  /** The cloud id, when `id` is the id on this device. */
  readonly remoteId?: string;
}

export interface RenamedMaterial {
  /** On this device and in the cloud. */
  readonly ids: readonly string[];
  readonly displayName: string;
}

export interface StoredMaterial {
  readonly id: string;
  readonly url: string;
  readonly displayName: string;
  readonly formerUrl: string;
}

declare global {
  interface WindowEventMap {
    [RECENT_MATERIALS_UPDATE_EVENT]: Event;
    [MATERIAL_SELECTED_EVENT]: CustomEvent<SelectedMaterial>;
    [MATERIAL_DELETED_EVENT]: CustomEvent<DeletedMaterial>;
    [MATERIAL_RENAMED_EVENT]: CustomEvent<RenamedMaterial>;
    [MATERIAL_STORED_EVENT]: CustomEvent<StoredMaterial>;
  }
}

/**
 * Reports deleted images in batches, with the update event that follows each deletion. The user may delete thousands at
 * once: rendering a list after each of them would take longer than the deletion.
 */
export function onMaterialsDeleted(listener: (deletedIds: ReadonlySet<string>) => void, signal: AbortSignal): void {
  let deletedIds = new Set<string>();
  const collect = ({ detail }: WindowEventMap[typeof MATERIAL_DELETED_EVENT]) => {
    for (const id of [detail.id, detail.localId, detail.remoteId]) if (id) deletedIds.add(id);
  };
  const notify = () => {
    if (deletedIds.size === 0) return;
    const notifiedIds = deletedIds;
    deletedIds = new Set();
    listener(notifiedIds);
  };
  window.addEventListener(MATERIAL_DELETED_EVENT, collect, { signal });
  window.addEventListener(RECENT_MATERIALS_UPDATE_EVENT, notify, { signal });
}

export function triggerRecentMaterialsUpdate(): void {
  window.dispatchEvent(new Event(RECENT_MATERIALS_UPDATE_EVENT));
}

export function dispatchMaterialsUpdated(): void {
  window.dispatchEvent(new Event(MATERIALS_UPDATED_EVENT));
}

export function dispatchMaterialSelected(material: SelectedMaterial): void {
  window.dispatchEvent(new CustomEvent(MATERIAL_SELECTED_EVENT, { detail: material }));
}

export function dispatchMaterialDeleted(
  id: string,
  type: CloudMaterialKind,
  otherIds: Pick<DeletedMaterial, 'localId' | 'remoteId'> = {},
): void {
  window.dispatchEvent(new CustomEvent(MATERIAL_DELETED_EVENT, { detail: { id, type, ...otherIds } }));
}

export function dispatchMaterialRenamed(displayName: string, ...ids: readonly (string | null | undefined)[]): void {
  const detail = { ids: ids.filter((id) => typeof id === 'string'), displayName };
  window.dispatchEvent(new CustomEvent(MATERIAL_RENAMED_EVENT, { detail }));
}

export function dispatchMaterialStored(material: StoredMaterial): void {
  window.dispatchEvent(new CustomEvent(MATERIAL_STORED_EVENT, { detail: material }));
}
