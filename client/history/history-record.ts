import type { CustomSize } from '@/desktop/shared/editor-records';
import type { ProcessingOptions } from '@/lib/generator/processing-options';

/** One export, as the history hands it back to the editor. */
export interface HistoryGenerationRecord {
  /** Of the page's own database; absent in records from elsewhere. */
  readonly id?: number;
  /** The host's entry and its copy in the cloud. */
  readonly desktopId?: string;
  readonly desktopRemoteId?: string | null;
  readonly exportId?: string;
  /** Milliseconds since 1970. */
  readonly timestamp: number;
  readonly imageName: string;
  /** A small picture of the exported icon, as data URL. */
  readonly previewImage?: string | null;
  /** The address of the source image. */
  readonly imagePreview: string;
  /** `imagePreview` is only a small copy: the image itself lies under its id, here or in the cloud. */
  readonly isThumbnail?: boolean;
  readonly selectedPresets: readonly string[];
  readonly selectedSizes?: Readonly<Record<string, readonly string[]>>;
  readonly customSizes?: Readonly<Record<string, readonly CustomSize[]>>;
  readonly processingOptions: ProcessingOptions;
  readonly generatedIconsCount: number;
  readonly sourceImageId: string | null;
  readonly aiGeneratedImageId: string | null;
  readonly storageUserId?: string;
}
