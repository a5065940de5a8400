// Records that exist once per owner. They are stored as settings whose keys end with the owner.
import type { DesktopEditorSnapshot } from '@/desktop/shared/editor-records';
import type { StorageNamespace } from '@/desktop/shared/status';
import type { DesktopSyncProgress } from '@/desktop/shared/sync';
import { getMaterialIdFromUrl } from '@/lib/materials/material-url';
import { isSameData } from '@/lib/utils/data-key';
import { assertExpectedNamespace } from './account';
import type { Materials } from './materials';
import type { Settings } from './settings';
import { replaceSnapshotMaterial } from './snapshot-references';
import { parseStored } from './stored-json';

const snapshotKey = (namespace: StorageNamespace) => `desktop_current_editor_snapshot:${namespace}`;
const heldSnapshotKey = (namespace: StorageNamespace) => `desktop_held_editor_snapshot:${namespace}`;
/** A separate key because earlier versions, which run again after a failed update, read only the newest snapshot. */
const olderHeldSnapshotsKey = (namespace: StorageNamespace) => `desktop_older_held_editor_snapshots:${namespace}`;
const syncStateKey = (namespace: StorageNamespace) => `desktop_sync_state:${namespace}`;

export class OwnerRecords {
  readonly #settings: Settings;
  readonly #materials: Materials;

  constructor(settings: Settings, materials: Materials) {
    this.#settings = settings;
    this.#materials = materials;
  }

  editorSnapshot(namespace: StorageNamespace): DesktopEditorSnapshot | null {
    return parseStored(this.#settings.get(snapshotKey(namespace)));
  }

  setEditorSnapshot(snapshot: DesktopEditorSnapshot, namespace: StorageNamespace): void {
    this.#settings.set(snapshotKey(namespace), JSON.stringify(snapshot));
  }

  /** Sets the editor's work aside, so that an empty editor may replace it. */
  holdEditorSnapshot(namespace: StorageNamespace): void {
    const snapshot = this.editorSnapshot(namespace);
    if (!snapshot || !this.#hasImage(snapshot, namespace)) return;
    this.#setHeld([...this.#heldSnapshots(namespace), snapshot], namespace);
  }

  hasHeldSnapshot(namespace: StorageNamespace): boolean {
    return this.#heldSnapshots(namespace).length > 0;
  }

  /** Removes and returns the work that was set aside last. */
  takeHeldSnapshot(namespace: StorageNamespace): DesktopEditorSnapshot | null {
    const held = this.#heldSnapshots(namespace);
    const snapshot = held.pop() ?? null;
    this.#setHeld(held, namespace);
    return snapshot;
  }

  /** Returns false when the work that was set aside last differs from the editor's current state. */
  dropHeldCopy(namespace: StorageNamespace): boolean {
    const held = this.#heldSnapshots(namespace);
    const newest = held.pop();
    if (!newest || !isSameData(newest, this.editorSnapshot(namespace))) return false;
    this.#setHeld(held, namespace);
    return true;
  }

  /**
   * Work can't be continued without its image, which may have been deleted. The image of an icon that a guest has
   * brought along belongs to the guest until the page has copied it.
   */
  #hasImage({ currentSourceImageUrl: url }: DesktopEditorSnapshot, namespace: StorageNamespace): boolean {
    const id = url && getMaterialIdFromUrl(url);
    return id ? [namespace, 'guest' as const].some((owner) => this.#materials.get(id, owner)) : Boolean(url);
  }

  /** Sorted from oldest to newest. */
  #heldSnapshots(namespace: StorageNamespace): DesktopEditorSnapshot[] {
    const older = parseStored<DesktopEditorSnapshot[]>(this.#settings.get(olderHeldSnapshotsKey(namespace)));
    const newest = parseStored<DesktopEditorSnapshot>(this.#settings.get(heldSnapshotKey(namespace)));
    return [older ?? [], newest ?? []].flat().filter((work) => this.#hasImage(work, namespace));
  }

  #setHeld(snapshots: readonly DesktopEditorSnapshot[], namespace: StorageNamespace): void {
    const set = (key: string, value: unknown, isWanted: boolean) =>
      isWanted ? this.#settings.set(key, JSON.stringify(value)) : this.#settings.delete(key);
    set(heldSnapshotKey(namespace), snapshots.at(-1), snapshots.length > 0);
    set(olderHeldSnapshotsKey(namespace), snapshots.slice(0, -1), snapshots.length > 1);
  }

  replaceMaterial(from: string, to: string, namespace: StorageNamespace): void {
    const replace = (snapshot: DesktopEditorSnapshot) => replaceSnapshotMaterial(snapshot, from, to);
    const current = this.editorSnapshot(namespace);
    if (current) this.setEditorSnapshot(replace(current), namespace);
    this.#setHeld(this.#heldSnapshots(namespace).map(replace), namespace);
  }

  syncState(namespace: StorageNamespace): DesktopSyncProgress | null {
    return parseStored(this.#settings.get(syncStateKey(namespace)));
  }

  setSyncState(state: DesktopSyncProgress, namespace: StorageNamespace): void {
    assertExpectedNamespace(state.expectedNamespace, namespace);
    this.#settings.set(syncStateKey(namespace), JSON.stringify(state));
  }

  resetSyncState(namespace: StorageNamespace): void {
    this.#settings.delete(syncStateKey(namespace));
  }
}
