/** The contents of a project file: one state of the editor, which can be opened again later or elsewhere. */
import type { PresetSize } from '../presets/types';
import type { ProcessingOptions } from '../processing-options';

/** Not encrypted. The fields are written in this order. */
export interface ProjectFileMeta {
  readonly version: string;
  /** Milliseconds since 1970. */
  readonly createdAt: number;
  readonly imageName: string;
  /** Set only in files that pages write. */
  readonly imageWidth?: number;
  readonly imageHeight?: number;
  /** SHA-256 of the image's bytes, in lower-case hex. */
  readonly imageHash?: string;
}

/** The fields are written in this order. */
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
  /** The name as the user sees it. */
  readonly imageName: string;
  readonly data: ProjectFileData;
}

/** An image's bytes and MIME type. A string or a Blob would both take the page's time when they are large. */
export interface ImageBytes {
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly type: string;
}

/** The contents of an opened project file, for the editor. */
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
