/** The editor's state, and the projects and history entries that keep it. */
import type { ProcessingOptions } from '@/lib/generator/processing-options';
import type { StorageNamespace } from './status';

/** A size that the user added to a preset. */
export interface CustomSize {
  readonly name: string;
  readonly width: number;
  readonly height: number;
}

/** What an export writes, by preset name. */
export interface ExportSelection {
  readonly selectedPresets: readonly string[];
  readonly selectedSizes: Readonly<Record<string, readonly string[]>>;
  readonly customSizes: Readonly<Record<string, readonly CustomSize[]>>;
}

export interface DesktopEditorSnapshot extends ExportSelection {
  readonly processingOptions: ProcessingOptions;
  readonly currentSourceImageUrl: string | null;
  /** Never empty: null says that there is none. One of the two ids is set, both, or none. */
  readonly currentSourceImageId: string | null;
  /** A local material's id or a cloud id. */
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

/** A history entry of the cloud. Null counts as not given: it never erases a stored value. */
export interface DesktopRemoteHistoryRequest {
  /** Always send it: without it the entry may land in the account that is active by then. */
  readonly expectedNamespace?: StorageNamespace;
  readonly remoteId: string;
  readonly exportId?: string | null;
  /** The local entry that was uploaded and now gets its cloud id. */
  readonly localHistoryId?: string | null;
  readonly snapshot: DesktopEditorSnapshot;
  readonly displayName?: string | null;
  readonly previewImage?: string | null;
  readonly createdAt?: number | null;
  /** Keeps the sizes that the stored entry had chosen. */
  readonly preserveExportSelections?: boolean;
}
