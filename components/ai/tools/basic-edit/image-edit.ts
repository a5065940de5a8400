/*
 * Holds the state of one image being edited and all operations on it. A store carries what the
 * interface shows, while private fields track running work. Operations that make new pixels end in
 * `change`, which records a history entry and replaces the image; adjustments are kept apart from
 * the pixels and recorded once they are committed. Work that takes time checks, before it applies
 * its result, that the result is still wanted. `open` has to come first, and the function it
 * returns ends whatever is still running.
 */
import { createStore } from 'zustand/vanilla';
import { loadImageBlob } from '@/client/images/desktop-images';
import type { ImportedImage } from '@/client/materials/import-in-page';
import type { UiDictionary } from '@/i18n';
import type { BackgroundRemovalProgress } from '@/lib/background-removal/messages';
import { type BasicEditAdjustments, isAdjusted, NO_ADJUSTMENTS } from '@/lib/image-tools/adjustments';
import type { EraserOperation } from '@/lib/image-tools/magic-eraser';
import { cropStripImage, readStripImage } from '@/lib/image-tools/strip-canvas';
import type { StripImage } from '@/lib/image-tools/strip-image';
import { isConnectionLoss } from '@/lib/utils/describe-error';
import { toast } from '@/stores/toast';
import { type BasicEditCropBox, createCropBox, MIN_CROP_SIDE } from './crop-box';
import { type EditHistory, isAtStart, NO_HISTORY, recordEntry, stepThrough } from './edit-history';
import { DEFAULT_ERASER, type EraserSettings } from './eraser-settings';
import { removeBackgroundInDialog } from './remove-background';
import { createMagicEraserWorker, runMagicEraser } from './run-magic-eraser';
import { saveEditedImage } from './save-edited-image';

export interface ImageEditState {
  readonly isLoading: boolean;
  /** The current pixels, before the adjustments. Null until the image has loaded. */
  readonly image: StripImage | null;
  readonly adjustments: BasicEditAdjustments;
  readonly history: EditHistory;
  /** Set while there are changes to save. */
  readonly hasChanges: boolean;
  readonly mode: 'crop' | 'erase' | null;
  /**
   * `setMode` creates the box when cropping starts and clears it when the mode changes.
   */
  readonly cropBox: BasicEditCropBox | null;
  readonly eraser: EraserSettings;
  readonly isErasing: boolean;
  /** Null while no background is being removed. */
  readonly removal: BackgroundRemovalProgress | null;
  readonly isSaving: boolean;
}

const INITIAL_STATE: ImageEditState = {
  isLoading: true,
  image: null,
  adjustments: NO_ADJUSTMENTS,
  history: NO_HISTORY,
  hasChanges: false,
  mode: null,
  cropBox: null,
  eraser: DEFAULT_ERASER,
  isErasing: false,
  removal: null,
  isSaving: false,
};

/** Unsaved work of a user who was signed out while the dialog was open. */
export interface UnsavedEdit
  extends Pick<ImageEditState, 'image' | 'adjustments' | 'history' | 'hasChanges' | 'eraser'> {
  readonly url: string;
  /**
   * Needed after resuming, as a reset returns to it and `isAtStart` compares it by reference with
   * the first entry.
   */
  readonly initial: StripImage;
}

const ERASER_NAMES = { floodFill: 'Magic', rectangle: 'Rectangle', lasso: 'Lasso' } as const;

/** The editing of one image, from loading it to saving the result as a new material. */
export class ImageEdit {
  readonly store = createStore<ImageEditState>(() => INITIAL_STATE);
  private url = '';
  /**
   * The pixels as loaded, or null before that. It has to be the same object as in the first
   * history entry.
   */
  private initial: StripImage | null = null;
  private abortController = new AbortController();
  /**
   * Belongs to the current background removal. An older run sees from a different controller here
   * that it has been replaced.
   */
  private removal: AbortController | null = null;
  private worker: Worker | null = null;
  /**
   * An undo sets this to false to discard the result of the running erase operation.
   */
  private shouldApplyErase = true;

  constructor(
    private readonly texts: UiDictionary['basicEdit'],
    private readonly noConnection: string,
    private readonly unsavedEdit: UnsavedEdit | null = null,
  ) {}

  /** Loads an image, or continues interrupted work on it. Returns a function that ends everything still running. */
  open(url: string): () => void {
    // The returned function keeps this controller, so it aborts its own loading even if the field
    // has been replaced since.
    const abortController = new AbortController();
    this.abortController = abortController;
    this.url = url;
    if (this.unsavedEdit?.url === url) this.resume(this.unsavedEdit);
    else {
      this.initial = null;
      this.store.setState(INITIAL_STATE);
      void this.load(url, abortController.signal);
    }
    return () => {
      abortController.abort();
      this.endRemoval();
      this.worker?.terminate();
      this.worker = null;
    };
  }

  /** Returns the unsaved work, or null when there is none. */
  getUnsavedEdit(): UnsavedEdit | null {
    const { url, initial } = this;
    const { image, adjustments, history, hasChanges, eraser } = this.store.getState();
    return initial && hasChanges ? { url, initial, image, adjustments, history, hasChanges, eraser } : null;
  }

  private resume({ url: _, initial, ...work }: UnsavedEdit): void {
    this.initial = initial;
    // The saved work overrides the initial values, while mode, crop box and running operations
    // start afresh. The URL is left out, as it isn't part of the state.
    this.store.setState({ ...INITIAL_STATE, ...work, isLoading: false });
  }

  private async load(url: string, signal: AbortSignal): Promise<void> {
    try {
      const image = await readStripImage(await loadImageBlob(url), signal);
      // Closing may have happened while the image was being read, and a late result must not
      // overwrite the state.
      signal.throwIfAborted();
      this.initial = image;
      this.begin(image);
    } catch (error) {
      if (signal.aborted) return;
      console.error('Failed to load image:', error);
      toast({ title: this.texts.errors.loadFailed, variant: 'destructive' });
    } finally {
      // After an abort, the store may already show the loading of another image, which has to stay
      // visible.
      if (!signal.aborted) this.store.setState({ isLoading: false });
    }
  }

  private begin(image: StripImage): void {
    const adjustments = NO_ADJUSTMENTS;
    // The loaded image becomes entry 0, to which undoing leads back.
    const history = recordEntry(NO_HISTORY, { imageData: image, adjustments }, image);
    this.store.setState({ image, adjustments, history, hasChanges: false, mode: null, cropBox: null });
  }

  /**
   * Leaves the history alone, so that many small changes can become a single step in
   * `commitAdjustments`.
   */
  adjust(change: Partial<BasicEditAdjustments>): void {
    const { adjustments: old, hasChanges } = this.store.getState();
    const adjustments = { ...old, ...change };
    // Stays set when the adjustments return to neutral, because the pixels may have changed as
    // well.
    this.store.setState({ adjustments, hasChanges: hasChanges || isAdjusted(adjustments) });
  }

  /** Adds a finished adjustment to the history, unless it changed nothing. */
  commitAdjustments(): void {
    const { image, adjustments, history } = this.store.getState();
    const last = history.entries[history.index]?.adjustments;
    if (image && last && !areEqual(last, adjustments)) this.record(image);
  }

  private record(image: StripImage): void {
    const { adjustments, history } = this.store.getState();
    const entry = { imageData: image, adjustments };
    this.store.setState({ history: recordEntry(history, entry, this.initial ?? image) });
  }

  private change(image: StripImage): void {
    // The entry also takes the current adjustments, including those not yet committed.
    this.record(image);
    this.store.setState({ image, hasChanges: true });
  }

  /** While the eraser is working, the first undo only cancels that. */
  undo(): void {
    // The flag is false after that, so a second undo during the same operation steps back as
    // usual.
    if (this.store.getState().isErasing && this.shouldApplyErase) this.shouldApplyErase = false;
    else this.step(-1);
  }

  redo(): void {
    this.step(1);
  }

  private step(direction: -1 | 1): void {
    this.commitAdjustments(); // the user may still be typing a number
    // Read after the commit, which may have added an entry and moved the index.
    const { history: old, image, mode, cropBox } = this.store.getState();
    const history = stepThrough(old, direction);
    const entry = history?.entries[history.index];
    if (!history || !entry || !image) return;
    const { imageData, adjustments } = entry;
    // A running background removal works on the other image.
    if (imageData !== image) this.endRemoval();
    // A box made for other dimensions may not fit: undoing a crop from 1000 to 400 pixels brings
    // back the larger image, which gets a new box.
    const hasSameSize = imageData.width === image.width && imageData.height === image.height;
    this.store.setState({
      history,
      image: imageData,
      adjustments,
      cropBox: mode !== 'crop' || hasSameSize ? cropBox : createCropBox(imageData),
      hasChanges: !this.initial || !isAtStart(history, this.initial),
    });
  }

  reset(): void {
    if (!this.initial) return;
    this.endRemoval();
    // Begins a new history, so a reset can't be undone.
    this.begin(this.initial);
  }

  setMode(mode: ImageEditState['mode']): void {
    const { image } = this.store.getState();
    if (image) this.store.setState({ mode, cropBox: mode === 'crop' ? createCropBox(image) : null });
  }

  setCropBox(cropBox: BasicEditCropBox): void {
    this.store.setState({ cropBox });
  }

  async applyCrop(): Promise<void> {
    const { image, cropBox } = this.store.getState();
    if (!image || !cropBox) return;
    if (cropBox.size < MIN_CROP_SIDE) {
      toast({ title: this.texts.errors.cropTooSmall, variant: 'destructive' });
      return;
    }
    const cropped = await cropStripImage(image, cropBox);
    // The wait above leaves time for other actions, and the cut-out belongs to the image it was
    // made from.
    if (this.store.getState().image !== image) return; // Undone, reset or cropped by another click.
    this.change(cropped);
    this.setMode(null);
    toast({ title: this.texts.cropApplied, variant: 'success' });
  }

  setEraser(change: Partial<EraserSettings>): void {
    this.store.setState(({ eraser }) => ({ eraser: { ...eraser, ...change } }));
  }

  /** Ignores further operations while one is running. */
  async erase(operation: EraserOperation): Promise<void> {
    const { image, isErasing } = this.store.getState();
    if (!image || isErasing) return;
    this.store.setState({ isErasing: true });
    // An undo during the previous operation may have left this false.
    this.shouldApplyErase = true;
    try {
      // Created on first use and kept for later operations, until the dialog closes.
      this.worker ??= createMagicEraserWorker();
      const erased = await runMagicEraser(this.worker, image, operation);
      // The image may have been replaced by now.
      if (erased && this.shouldApplyErase && this.store.getState().image === image) this.change(erased);
    } catch (error) {
      console.error(`${ERASER_NAMES[operation.type]} eraser error:`, error);
    } finally {
      // Also runs after a failure, which would otherwise block the eraser for good.
      this.store.setState({ isErasing: false });
    }
  }

  async removeBackground(): Promise<void> {
    const { image } = this.store.getState();
    if (!image) return;
    // Only one removal runs at a time, so a new one replaces the old.
    this.endRemoval();
    const removal = new AbortController();
    this.removal = removal;
    const show = (progress: BackgroundRemovalProgress) =>
      requestAnimationFrame(() => {
        // By the next frame, the run may have ended. Without this check, late progress would bring
        // its display back.
        if (this.removal === removal) this.store.setState({ removal: progress });
      });
    this.store.setState({ removal: { phase: 'downloading', progress: 0, detail: 'Initializing...' } });
    try {
      const cutout = await removeBackgroundInDialog(image, removal.signal, show);
      // An undo to another image, a reset or closing may have aborted the run, and its result must
      // not be applied then.
      removal.signal.throwIfAborted();
      this.change(cutout);
      toast({ title: this.texts.backgroundRemoved, variant: 'success' });
    } catch (error) {
      // Being aborted is no failure, so no message appears.
      if (removal.signal.aborted) return;
      console.error('Background removal error:', error);
      const description = isConnectionLoss(error) ? this.noConnection : undefined;
      toast({ title: this.texts.errors.backgroundRemovalFailed, description, variant: 'destructive' });
    } finally {
      // An older run must not end the one that has replaced it.
      if (this.removal === removal) this.endRemoval();
    }
  }

  private endRemoval(): void {
    this.removal?.abort();
    this.removal = null;
    this.store.setState({ removal: null });
  }

  /** Null on failure, and when the dialog was closed in the meantime: the image is then only added to the materials. */
  async save(canSyncToCloud: boolean): Promise<ImportedImage | null> {
    const { image, adjustments, isSaving } = this.store.getState();
    if (!image || isSaving) return null;
    // Taken before the wait, so that it stays the signal of this opening even if `open` is called
    // again.
    const { signal } = this.abortController;
    this.store.setState({ isSaving: true });
    try {
      const saved = await saveEditedImage(image, adjustments, canSyncToCloud);
      toast({ title: this.texts.saved, variant: 'success' });
      if (signal.aborted) return null;
      // The history is kept, so undoing still works and marks the image as changed again.
      this.store.setState({ hasChanges: false });
      return saved;
    } catch (error) {
      console.error('Save error:', error);
      toast({ title: this.texts.errors.saveFailed, variant: 'destructive' });
      return null;
    } finally {
      if (!signal.aborted) this.store.setState({ isSaving: false });
    }
  }
}

/**
 * Compares values, as `adjust` creates a new object even when nothing differs.
 */
const areEqual = (a: BasicEditAdjustments, b: BasicEditAdjustments) =>
  a.brightness === b.brightness && a.contrast === b.contrast && a.saturation === b.saturation;
