/** The editor's state, and the projects and history entries that store it. */
import type { ProcessingOptions } from '@/lib/generator/processing-options';
import type { StorageNamespace } from './status';

/** A size that the user added to a preset. */
export interface CustomSize {
  readonly name: string;
  readonly width: number;
  readonly height: number;
}

/** The selected presets, and their selected and custom sizes by preset name. */
export interface ExportSelection {
  readonly selectedPresets: readonly string[];
  readonly selectedSizes: Readonly<Record<string, readonly string[]>>;
  readonly customSizes: Readonly<Record<string, readonly CustomSize[]>>;
}

export interface DesktopEditorSnapshot extends ExportSelection {
  readonly processingOptions: ProcessingOptions;
  readonly currentSourceImageUrl: string | null;
  /** An id or null, never an empty string. This id and `currentAiImageId` can each be set without the other. */
  readonly currentSourceImageId: string | null;
  /** The id of a local material, or a cloud id. */
  readonly currentAiImageId: string | null;
}

export interface DesktopProject extends ExportSelection {
  readonly id: string;
  readonly namespace: StorageNamespace;
  readonly name: string;
  readonly filePath: string | null;
  readonly sourceMaterialId: string | null;
  readonly processingOptions: ProcessingOptions;
  readonly createdAt: number;
  readonly updatedAt: number;
}

export interface DesktopProjectSaveRequest {
  /** The project to overwrite. */
  readonly id?: string;
  readonly name?: string;
  readonly filePath?: string | null;
  readonly snapshot: DesktopEditorSnapshot;
}

export interface DesktopHistoryEntry {
  readonly id: string;
  readonly namespace: StorageNamespace;
  readonly exportId: string | null;
  readonly remoteId: string | null;
  readonly displayName: string | null;
  /** A data URL. */
  readonly previewImage: string | null;
  readonly snapshot: DesktopEditorSnapshot;
  readonly createdAt: number;
  readonly updatedAt: number;
}

/** A history entry from the cloud. Null is treated like a missing value: it never erases a stored one. */
export interface DesktopRemoteHistoryRequest {
  /** Always set this: otherwise the entry may be stored for another account that has become active in the meantime. */
  readonly expectedNamespace?: StorageNamespace;
  readonly remoteId: string;
  readonly exportId?: string | null;
  /** The local entry that was uploaded and now gets its cloud id. */
  readonly localHistoryId?: string | null;
  readonly snapshot: DesktopEditorSnapshot;
  readonly displayName?: string | null;
  readonly previewImage?: string | null;
  readonly createdAt?: number | null;
  /** Keeps the selected sizes of the stored entry. */
  readonly preserveExportSelections?: boolean;
}
