/** The user's images as returned by the local store. Times are milliseconds since 1970. */
import type { IconSetSpec } from '@/lib/icon-set/icon-set-spec';
import type { StorageNamespace } from './status';

/** The user's request for an AI image. */
export interface GenerationMeta {
  readonly userDescription: string;
  readonly usage: string | null;
  readonly subUsage: string | null;
  readonly styles: readonly string[];
  /** Set only for the sheets of an icon set. */
  readonly iconSet?: IconSetSpec;
}

/** Images that the user imported, images made by an AI, and exported icons. */
export type MaterialKind = 'uploaded' | 'ai' | 'export';

export type CloudMaterialKind = 'ai' | 'uploaded';

/** Additional facts from pages and tools. */
export type MaterialDetails = Readonly<Record<string, unknown>>;

export interface DesktopMaterial {
  readonly id: string;
  readonly namespace: StorageNamespace;
  readonly kind: MaterialKind;
  readonly remoteId: string | null;
  readonly remoteKind: CloudMaterialKind | null;
  readonly remoteUrl: string | null;
  readonly syncStatus: 'local' | 'synced';
  readonly syncError: string | null;
  readonly displayName: string | null;
  readonly originalName: string | null;
  readonly mimeType: string;
  readonly sizeBytes: number;
  /** Known only for images that are in the cloud. */
  readonly width: number | null;
  readonly height: number | null;
  /** SHA-256 of the bytes, in lower-case hex. */
  readonly hash: string;
  /** `glimbra-local://material/<id>` */
  readonly assetUrl: string;
  readonly createdAt: number;
  readonly updatedAt: number;
  readonly lastUsedAt: number | null;
  readonly syncedAt: number | null;
  readonly generationMeta: GenerationMeta | null;
  readonly details: MaterialDetails;
}

export interface MaterialChange {
  readonly deleted?: DesktopMaterial;
  readonly renamed?: DesktopMaterial;
}

export interface DeletedDesktopMaterial {
  /** The id in the request: a local id or a cloud id. */
  readonly id: string;
  readonly localId: string;
  readonly remoteId: string | null;
}

/** Selects the materials that a page needs. With a large library, listing all of them blocks the page and the host. */
export interface DesktopMaterialSelection {
  /** Selects a single material. The result is empty when the user has none with this id. */
  readonly id?: string;
  readonly limit?: number;
  readonly offset?: number;
  /** Only materials that belong in the cloud account and have no copy there yet, oldest first. */
  readonly onlyToUpload?: boolean;
  /** Sorts by creation time. By default, materials are sorted by last use. */
  readonly sortOrder?: 'asc' | 'desc';
  /** Only the sheets of icon sets. */
  readonly onlyIconSets?: boolean;
  /** Only images made by an AI. */
  readonly onlyAi?: boolean;
}

export interface DesktopMaterialBytesRequest {
  readonly expectedNamespace?: StorageNamespace;
  readonly data: Uint8Array;
  readonly fileName: string;
  readonly mimeType?: string;
  readonly kind?: MaterialKind;
  readonly displayName?: string | null;
  readonly generationMeta?: GenerationMeta | null;
  readonly details?: MaterialDetails;
  /** Reuses any image with the same bytes, even one that a model made, instead of creating a duplicate. */
  readonly reuse?: boolean;
  /** Set when the page has already drawn the file, so that the host needn't. */
  readonly smallPicture?: SmallImage;
}

/** The small version of an image for lists. It also proves that the image can be drawn. */
export interface SmallImage {
  /** A WebP image with at most 256 pixels on each side. */
  readonly data: Uint8Array;
  /** The original size of the image. */
  readonly width: number;
  readonly height: number;
}

/** The cloud's metadata for a material. Null is treated like a missing value: it never erases a stored one. */
export interface DesktopRemoteMaterialMetadata {
  /** Always set this: otherwise the image may be stored for another account that has become active in the meantime. */
  readonly expectedNamespace?: StorageNamespace;
  readonly remoteId: string;
  readonly remoteKind: CloudMaterialKind;
  readonly remoteUrl: string;
  /** The local material that was uploaded and now gets its cloud id. */
  readonly localMaterialId?: string | null;
  readonly displayName?: string | null;
  readonly originalName?: string | null;
  readonly mimeType?: string | null;
  readonly createdAt?: number | null;
  readonly lastUsedAt?: number | null;
  readonly width?: number | null;
  readonly height?: number | null;
  readonly details?: MaterialDetails | null;
  readonly generationMeta?: GenerationMeta | null;
}

export interface DesktopRemoteMaterialRequest extends DesktopRemoteMaterialMetadata {
  readonly data: Uint8Array;
}
