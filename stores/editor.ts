/** The state of the icon editor: images, style and export selection. It is kept for as long as the page is open. */
import { create } from 'zustand';
import { subscribeWithSelector } from 'zustand/middleware';
import type { PresetSize } from '@/lib/generator/presets';
import {
  type BackgroundLayer,
  createDefaultProcessingOptions,
  type IconExportOptions,
  type IconShadow,
  type IconShape,
  normalizeProcessingOptions,
  type PartialProcessingOptions,
  type PercentPoint,
  type ProcessingOptions,
} from '@/lib/generator/processing-options';
import { reuseUnchangedParts } from '@/lib/generator/reuse-unchanged-parts';
import { ensureUniqueIds } from '@/lib/generator/unique-ids';
import { onSessionUserLeave } from './session';

export interface EditorImageEntry {
  /** The id of the image's material, or a random token when there is none. */
  readonly id: string;
  /** Null when the image is available only by its URL. */
  readonly file: File | null;
  /** The URL that previews and renders load: a local, remote or data URL. */
  readonly preview: string;
  /** Differs from `preview` only where a project file's image is known in the library. */
  readonly sourceUrl?: string;
  /** Without the file extension. */
  readonly displayName?: string;
}

/** The name of an image that was restored from stored work, which contains only the image's URL. */
export const RESTORED_IMAGE_NAME = 'restored-icon';

/** The names of the selected sizes, by preset. When a preset has none, all its sizes are exported. */
export type SelectedSizes = Readonly<Record<string, ReadonlySet<string>>>;
/** Sizes that the user added, by preset. */
export type CustomSizes = Readonly<Record<string, readonly PresetSize[]>>;

interface EditorState {
  readonly uploadedImages: readonly EditorImageEntry[];
  readonly currentImageIndex: number;
  readonly currentSourceImageUrl: string | null;
  readonly currentSourceImageId: string | null;
  readonly currentAiImageId: string | null;
  readonly hasUnsavedChanges: boolean;
  readonly processingOptions: ProcessingOptions;
  readonly selectedBackgroundLayerId: string;
  /** In the order of selection. */
  readonly selectedPresets: readonly string[];
  readonly selectedSizes: SelectedSizes;
  readonly customSizes: CustomSizes;
  /** Set while an export is running. */
  readonly isGenerating: boolean;
  readonly error: string | null;
}

/** Actions that change the style set `hasUnsavedChanges`, and so does `togglePreset`. */
interface EditorActions {
  setUploadedImages: (images: readonly EditorImageEntry[]) => void;
  addUploadedImage: (image: EditorImageEntry) => void;
  setCurrentImageIndex: (index: number) => void;
  clearImages: () => void;
  setCurrentSourceImageUrl: (url: string | null) => void;
  setCurrentSourceImageId: (id: string | null) => void;
  setCurrentAiImageId: (id: string | null) => void;
  clearCurrentMaterial: () => void;
  setHasUnsavedChanges: (hasUnsavedChanges: boolean) => void;
  /** The only action that validates its argument and adds missing options. */
  setProcessingOptions: (options: PartialProcessingOptions) => void;
  updateIconScale: (scale: number) => void;
  updateIconShape: (shape: IconShape) => void;
  updateIconBorderRadius: (radius: number) => void;
  updateIconRotation: (degrees: number) => void;
  updateIconOffset: (offset: PercentPoint) => void;
  updateShadow: (shadow: Partial<IconShadow>) => void;
  /** Doesn't set `hasUnsavedChanges`, because export options don't change the icon. */
  updateExportOptions: (options: Partial<IconExportOptions>) => void;
  setBackgroundLayers: (layers: readonly BackgroundLayer[]) => void;
  addBackgroundLayer: (layer: BackgroundLayer) => void;
  updateBackgroundLayer: (id: string, fields: Partial<BackgroundLayer>) => void;
  removeBackgroundLayer: (id: string) => void;
  setSelectedBackgroundLayerId: (id: string) => void;
  togglePreset: (name: string) => void;
  setSelectedPresets: (names: readonly string[]) => void;
  setSelectedSizes: (sizes: SelectedSizes) => void;
  setCustomSizes: (sizes: CustomSizes) => void;
  setIsGenerating: (isGenerating: boolean) => void;
  setError: (error: string | null) => void;
  resetEditor: () => void;
}

const NO_IMAGES = { uploadedImages: [], currentImageIndex: 0 } as const;
const NO_MATERIAL = {
  ...NO_IMAGES,
  currentSourceImageUrl: null,
  currentSourceImageId: null,
  currentAiImageId: null,
} as const;

const createInitialState = (): EditorState => ({
  ...NO_MATERIAL,
  hasUnsavedChanges: false,
  processingOptions: createDefaultProcessingOptions(),
  selectedBackgroundLayerId: 'default',
  selectedPresets: [],
  selectedSizes: {},
  customSizes: {},
  isGenerating: false,
  error: null,
});

export const useEditorStore = create<EditorState & EditorActions>()(
  subscribeWithSelector((set) => {
    const restyle = (change: (options: ProcessingOptions) => Partial<ProcessingOptions>) =>
      set(({ processingOptions }) => ({
        processingOptions: { ...processingOptions, ...change(processingOptions) },
        hasUnsavedChanges: true,
      }));

    return {
      ...createInitialState(),
      setUploadedImages: (uploadedImages) => set({ uploadedImages }),
      addUploadedImage: (image) => set(({ uploadedImages }) => ({ uploadedImages: [...uploadedImages, image] })),
      setCurrentImageIndex: (currentImageIndex) => set({ currentImageIndex }),
      clearImages: () => set(NO_IMAGES),
      setCurrentSourceImageUrl: (currentSourceImageUrl) => set({ currentSourceImageUrl }),
      setCurrentSourceImageId: (currentSourceImageId) => set({ currentSourceImageId }),
      setCurrentAiImageId: (currentAiImageId) => set({ currentAiImageId }),
      clearCurrentMaterial: () => set(NO_MATERIAL),
      setHasUnsavedChanges: (hasUnsavedChanges) => set({ hasUnsavedChanges }),

      setProcessingOptions: (options) =>
        set(({ processingOptions }) => ({
          processingOptions: reuseUnchangedParts(
            processingOptions,
            ensureUniqueIds(normalizeProcessingOptions(options)),
          ),
          hasUnsavedChanges: true,
        })),
      updateIconScale: (iconScale) => restyle(() => ({ iconScale })),
      updateIconShape: (iconShape) => restyle(() => ({ iconShape })),
      updateIconBorderRadius: (iconBorderRadius) => restyle(() => ({ iconBorderRadius })),
      updateIconRotation: (iconRotation) => restyle(() => ({ iconRotation })),
      updateIconOffset: (iconOffset) => restyle(() => ({ iconOffset })),
      updateShadow: (fields) => restyle(({ shadow }) => ({ shadow: { ...shadow, ...fields } })),
      updateExportOptions: (fields) =>
        set(({ processingOptions }) => ({
          processingOptions: {
            ...processingOptions,
            exportOptions: { ...processingOptions.exportOptions, ...fields },
          },
        })),

      setBackgroundLayers: (backgroundLayers) => restyle(() => ({ backgroundLayers })),
      addBackgroundLayer: (layer) =>
        restyle(({ backgroundLayers }) => ({ backgroundLayers: [...backgroundLayers, layer] })),
      updateBackgroundLayer: (id, fields) =>
        restyle(({ backgroundLayers }) => ({
          backgroundLayers: backgroundLayers.map((layer) => (layer.id === id ? { ...layer, ...fields } : layer)),
        })),
      removeBackgroundLayer: (id) =>
        restyle(({ backgroundLayers }) => ({ backgroundLayers: backgroundLayers.filter((layer) => layer.id !== id) })),
      setSelectedBackgroundLayerId: (selectedBackgroundLayerId) => set({ selectedBackgroundLayerId }),

      togglePreset: (name) =>
        set(({ selectedPresets }) => ({
          selectedPresets: selectedPresets.includes(name)
            ? selectedPresets.filter((selected) => selected !== name)
            : [...selectedPresets, name],
          hasUnsavedChanges: true,
        })),
      setSelectedPresets: (selectedPresets) => set({ selectedPresets }),
      setSelectedSizes: (selectedSizes) => set({ selectedSizes }),
      setCustomSizes: (customSizes) => set({ customSizes }),
      setIsGenerating: (isGenerating) => set({ isGenerating }),
      setError: (error) => set({ error }),
      resetEditor: () => set(createInitialState()),
    };
  }),
);

// The error may name files of the previous user.
onSessionUserLeave(() => useEditorStore.getState().setError(null));

/** True when closing the editor would lose work. */
export const hasUnsavedWork = ({ hasUnsavedChanges, uploadedImages }: EditorState): boolean =>
  hasUnsavedChanges && uploadedImages.length > 0;

const getCurrentPreviewUrl = ({ uploadedImages, currentImageIndex }: EditorState) =>
  uploadedImages[currentImageIndex]?.preview || null;

export const useCurrentPreviewUrl = () => useEditorStore(getCurrentPreviewUrl);

export const useCanExport = () =>
  useEditorStore(
    (state) => getCurrentPreviewUrl(state) !== null && state.selectedPresets.length > 0 && !state.isGenerating,
  );
