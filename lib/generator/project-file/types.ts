/** What a project file holds: one state of the editor, to be opened again later or elsewhere. */
import type { PresetSize } from '../presets/types';
import type { ProcessingOptions } from '../processing-options';

/** Readable without the key. Written with its fields in this order. */
export interface ProjectFileMeta {
  readonly version: string;
  /** Milliseconds since 1970. */
  readonly createdAt: number;
  readonly imageName: string;
  /** Only pages know the size of an image. */
  readonly imageWidth?: number;
  readonly imageHeight?: number;
  /** SHA-256 of the image's bytes, in lower-case hex. */
  readonly imageHash?: string;
}

/** Written with its fields in this order. */
export interface ProjectFileData {
  readonly processingOptions: ProcessingOptions;
  readonly selectedPresets: readonly string[];
  readonly selectedSizes: Readonly<Record<string, readonly string[]>>;
  readonly customSizes: Readonly<Record<string, readonly PresetSize[]>>;
  readonly imageDataUrl: string;
}

export type ProjectFileSettings = Omit<ProjectFileData, 'imageDataUrl'>;

export interface ProjectFileContent {
  readonly meta: ProjectFileMeta;
  readonly data: ProjectFileData;
}

export interface ProjectFileSource {
  /** As the user sees it. */
  readonly imageName: string;
  readonly data: ProjectFileData;
}

/** Bytes with their type: neither a text nor a Blob, which both take the page's time when they are large. */
export interface ImageBytes {
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly type: string;
}

/** What an open project file gives the editor. */
export interface OpenedProjectFile {
  readonly meta: ProjectFileMeta;
  readonly settings: ProjectFileSettings;
  readonly image: ImageBytes;
}

export interface EditedProjectFile {
  readonly imageName: string;
  readonly settings: ProjectFileSettings;
  /** A file, or a data URL. */
  readonly image: Blob | string;
}
