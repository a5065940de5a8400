/** The neural networks that run on this device, and their download. */

export type DesktopModelState = 'ready' | 'downloading' | 'missing' | 'partial';

export interface DesktopModelFileStatus {
  readonly id: string;
  readonly fileName: string;
  readonly bytes: number;
  readonly cachedBytes: number;
  readonly ready: boolean;
  /** A `glimbra-local:` URL. */
  readonly url: string;
}

export interface DesktopModelStatus {
  readonly modelId: string;
  readonly version: string;
  readonly state: DesktopModelState;
  readonly totalBytes: number;
  readonly cachedBytes: number;
  readonly files: readonly DesktopModelFileStatus[];
  /** Why the last download failed. */
  readonly error: string | null;
}

export interface DesktopModelProgress {
  readonly modelId: string;
  readonly version: string;
  readonly fileId: string;
  readonly fileName: string;
  /** Across all files, like `totalBytes`. */
  readonly downloadedBytes: number;
  readonly totalBytes: number;
  readonly fileDownloadedBytes: number;
  readonly fileBytes: number;
}
