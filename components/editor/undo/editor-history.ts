// The undo history: the editor's states in order, and which of them is the current one.
import type { ProcessingOptions } from '@/lib/generator/processing-options';
import { getMaterialIdFromUrl } from '@/lib/materials/material-url';
import { toDataKey } from '@/lib/utils/data-key';
import type { EditorImageEntry } from '@/stores/editor';

export interface EditorHistorySnapshot {
  readonly processingOptions: ProcessingOptions;
  readonly selectedBackgroundLayerId: string;
  readonly uploadedImages: readonly EditorImageEntry[];
  readonly currentImageIndex: number;
  readonly currentSourceImageUrl: string | null;
  readonly currentSourceImageId: string | null;
  readonly currentAiImageId: string | null;
}

type ImageState = Pick<
  EditorHistorySnapshot,
  'uploadedImages' | 'currentSourceImageUrl' | 'currentSourceImageId' | 'currentAiImageId'
>;

const NO_IMAGES = {
  uploadedImages: [],
  currentImageIndex: 0,
  currentSourceImageUrl: null,
  currentSourceImageId: null,
  currentAiImageId: null,
} satisfies Partial<EditorHistorySnapshot>;

/** Copies every snapshot that it takes or returns, so that callers may change theirs. */
export class EditorHistory {
  private readonly maxEntries: number;
  private entries: EditorHistorySnapshot[] = [];
  private currentIndex = -1;

  constructor(maxEntries = 100) {
    this.maxEntries = Math.max(1, Math.floor(maxEntries));
  }

  get size(): number {
    return this.entries.length;
  }

  get canUndo(): boolean {
    return this.currentIndex > 0;
  }

  get canRedo(): boolean {
    return this.currentIndex >= 0 && this.currentIndex < this.entries.length - 1;
  }

  getCurrentSnapshot(): EditorHistorySnapshot | null {
    const current = this.entries[this.currentIndex];
    return current ? cloneEditorHistorySnapshot(current) : null;
  }

  reset(snapshot: EditorHistorySnapshot): void {
    this.entries = [cloneEditorHistorySnapshot(snapshot)];
    this.currentIndex = 0;
  }

  /** Adds a state after the current one and drops the undone ones. Returns false when nothing has changed. */
  record(snapshot: EditorHistorySnapshot): boolean {
    const current = this.entries[this.currentIndex];
    if (current && editorHistoryComparisonKey(current) === editorHistoryComparisonKey(snapshot)) return false;
    this.entries.splice(this.currentIndex + 1, Number.POSITIVE_INFINITY, cloneEditorHistorySnapshot(snapshot));
    this.currentIndex += 1;
    this.trimToMaxEntries();
    return true;
  }

  /** Replaces the current state. Undone states can still be redone. */
  replaceCurrent(snapshot: EditorHistorySnapshot): void {
    if (this.entries.length === 0) this.reset(snapshot);
    else this.entries[this.currentIndex] = cloneEditorHistorySnapshot(snapshot);
  }

  undo(): EditorHistorySnapshot | null {
    if (!this.canUndo) return null;
    this.currentIndex -= 1;
    return this.getCurrentSnapshot();
  }

  redo(): EditorHistorySnapshot | null {
    if (!this.canRedo) return null;
    this.currentIndex += 1;
    return this.getCurrentSnapshot();
  }

  /** Removes a deleted material from every state that shows it. Returns whether there was such a state. */
  unlinkMaterial(materialId: string): boolean {
    const showsIt = (entry: EditorHistorySnapshot) => showsMaterial(entry, materialId);
    if (!this.entries.some(showsIt)) return false;
    this.entries = this.entries.map((entry) => (showsIt(entry) ? { ...entry, ...NO_IMAGES } : entry));
    return true;
  }

  /** Replaces the image in every state, as if the copy had been there from the start. */
  replaceImage(image: EditorImageEntry, copy: EditorImageEntry): void {
    this.entries = this.entries.map((entry) => replaceImage(entry, image, copy));
  }

  /** Renames a material in every state that shows it, as if it had always had this name. */
  renameMaterial(ids: readonly string[], displayName: string): void {
    this.entries = this.entries.map((entry) => renameMaterial(entry, ids, displayName));
  }

  private trimToMaxEntries(): void {
    const surplus = this.entries.length - this.maxEntries;
    if (surplus <= 0) return;
    this.entries.splice(0, surplus);
    this.currentIndex = Math.max(0, this.currentIndex - surplus);
  }
}

/** A state may have only the cloud id of a stored image, so its URL is also checked for the local id. */
export function showsMaterial(
  { currentSourceImageId, currentAiImageId, currentSourceImageUrl }: Omit<ImageState, 'uploadedImages'>,
  materialId: string,
): boolean {
  const urlMaterialId = currentSourceImageUrl && getMaterialIdFromUrl(currentSourceImageUrl);
  return [currentSourceImageId, currentAiImageId, urlMaterialId].includes(materialId);
}

/** Returns the state with the image replaced by its copy. */
export function replaceImage<State extends ImageState>(
  state: State,
  { preview }: EditorImageEntry,
  copy: EditorImageEntry,
): State {
  if (!state.uploadedImages.some((image) => image.preview === preview)) return state;
  const isShown = state.currentSourceImageUrl === preview;
  const id = getMaterialIdFromUrl(preview);
  const replaceId = (imageId: string | null) => (imageId !== null && (isShown || imageId === id) ? copy.id : imageId);
  return {
    ...state,
    uploadedImages: state.uploadedImages.map((image) => (image.preview === preview ? copy : image)),
    currentSourceImageUrl: isShown ? copy.preview : state.currentSourceImageUrl,
    currentSourceImageId: replaceId(state.currentSourceImageId),
    currentAiImageId: replaceId(state.currentAiImageId),
  };
}

/** Returns the state with the new name of its current image, if that image has one of the ids. */
export function renameMaterial(
  state: EditorHistorySnapshot,
  ids: readonly string[],
  displayName: string,
): EditorHistorySnapshot {
  if (!ids.some((id) => showsMaterial(state, id))) return state;
  const { uploadedImages, currentImageIndex } = state;
  return {
    ...state,
    uploadedImages: uploadedImages.map((image, index) =>
      index === currentImageIndex ? { ...image, displayName } : image,
    ),
  };
}

/** Files are shared by all copies: they never change. */
export function cloneEditorHistorySnapshot(snapshot: EditorHistorySnapshot): EditorHistorySnapshot {
  return {
    ...snapshot,
    processingOptions: structuredClone(snapshot.processingOptions),
    uploadedImages: snapshot.uploadedImages.map((image) => ({ ...image })),
  };
}

/** Equal for snapshots that look the same. Previews can be long data URLs, so only length and ends are compared. */
export function editorHistoryComparisonKey(snapshot: EditorHistorySnapshot): string {
  const { processingOptions, uploadedImages, currentImageIndex } = snapshot;
  return toDataKey([
    processingOptions,
    uploadedImages.map(({ id, preview, displayName = null, sourceUrl = null }) => [
      id,
      preview.length,
      preview.slice(0, 64),
      preview.slice(-64),
      displayName,
      sourceUrl,
    ]),
    currentImageIndex,
    snapshot.currentSourceImageUrl,
    snapshot.currentSourceImageId,
    snapshot.currentAiImageId,
  ]);
}
