import type { CustomSize } from '@/desktop/shared/editor-records';
import type { ProcessingOptions } from '@/lib/generator/processing-options';

/** An export in the form that the editor restores. */
export interface HistoryGenerationRecord {
  /** The id in the page's own database. Absent in records of the host and the cloud. */
  readonly id?: number;
  /** The ids of the host's entry and of its copy in the cloud. */
  readonly desktopId?: string;
  readonly desktopRemoteId?: string | null;
  readonly exportId?: string;
  /** Milliseconds since 1970. */
  readonly timestamp: number;
  readonly imageName: string;
  /** A small image of the exported icon, as a data URL. */
  readonly previewImage?: string | null;
  /** The URL of the source image. */
  readonly imagePreview: string;
  /** Set when `imagePreview` is only a small copy. The image itself is stored under its id, here or in the cloud. */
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
