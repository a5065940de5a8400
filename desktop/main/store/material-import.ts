// Stores images as materials.
import { createHash } from 'node:crypto';
import { basename, dirname } from 'node:path';
import type {
  CloudMaterialKind,
  DesktopMaterial,
  GenerationMeta,
  MaterialDetails,
  MaterialKind,
} from '@/desktop/shared/materials';
import type { StorageNamespace } from '@/desktop/shared/status';
import { removeExtension } from '@/lib/utils/file-name';
import { generateId, now } from '../storage-helpers';
import { type AssetFiles, safeExt } from './asset-files';
import { removeDeletedAssets } from './asset-maintenance';
import { noteOwner } from './asset-owners';
import { atomically, type Connection, prepareOnce } from './database';
import { writeGenerationMeta } from './generation-meta';
import { type MaterialRow, rowToMaterial } from './material-record';
import type { SyncJobs } from './sync-jobs';
import type { UploadNotes } from './upload-notes';

export interface MaterialImportOptions {
  /** Determines the extension of the stored file. */
  readonly sourcePath: string;
  readonly originalName: string;
  readonly mimeType: string;
  readonly namespace: StorageNamespace;
  readonly kind?: MaterialKind | null;
  readonly remoteId?: string | null;
  readonly remoteKind?: CloudMaterialKind | null;
  readonly remoteUrl?: string | null;
  readonly displayName?: string | null;
  readonly createdAt?: number | null;
  readonly generationMeta?: GenerationMeta | null;
  readonly details?: MaterialDetails | null;
  readonly reuse?: boolean;
}

export class MaterialImport {
  readonly #db: Connection;
  readonly #assets: AssetFiles;
  readonly #jobs: SyncJobs;
  readonly #uploads: UploadNotes;
  readonly #getActiveNamespace: () => StorageNamespace;
  readonly #sql;

  constructor(
    db: Connection,
    assets: AssetFiles,
    jobs: SyncJobs,
    uploads: UploadNotes,
    getActiveNamespace: () => StorageNamespace,
  ) {
    this.#db = db;
    this.#assets = assets;
    this.#jobs = jobs;
    this.#uploads = uploads;
    this.#getActiveNamespace = getActiveNamespace;
    this.#sql = prepareOnce(() => prepareStatements(db));
  }

  /** `complete` may add to the new record in the same transaction. */
  async run(
    bytes: Uint8Array,
    options: MaterialImportOptions,
    complete: (material: DesktopMaterial) => DesktopMaterial = (material) => material,
  ): Promise<DesktopMaterial> {
    const hash = createHash('sha256').update(bytes).digest('hex');
    this.#assertNotDeleted(hash, options);
    const fileName = hash + safeExt(options.sourcePath, options.mimeType);
    return this.#assets.save(fileName, bytes, (assetPath) => {
      this.#assertStillWanted(options);
      noteOwner(dirname(assetPath), assetPath, options.namespace);
      const file = { hash, assetPath, size: bytes.byteLength };
      const material = atomically(this.#db, () => complete(this.#save(file, options)));
      removeDeletedAssets(this.#db, this.#assets); // an image that is imported again may have had another file
      return material;
    });
  }

  /** Refuses the cloud's copy of an image that was deleted here before the response to its upload arrived. */
  #assertNotDeleted(hash: string, { remoteId, remoteKind = null, createdAt, namespace }: MaterialImportOptions): void {
    if (!remoteId || !createdAt || !this.#uploads.isFromDeletedImage(hash, createdAt, namespace)) return;
    this.#jobs.record({ kind: 'material-delete', remoteId, payload: { remoteKind } }, namespace);
    throw new Error('Desktop material was deleted');
  }

  /** The user may have signed out or deleted the image while its file was being written. */
  #assertStillWanted({ namespace, remoteId }: MaterialImportOptions): void {
    if (namespace !== this.#getActiveNamespace()) throw new Error('Desktop account changed during material import');
    if (remoteId && this.#jobs.has('material-delete', remoteId, namespace)) {
      throw new Error('Desktop material was deleted during import');
    }
  }

  #save(file: AssetFile, options: MaterialImportOptions): DesktopMaterial {
    const { namespace, kind = null, remoteId = null, remoteKind = null, remoteUrl = null, createdAt = null } = options;
    const sql = this.#sql();
    const known =
      (remoteId && sql.findRemote.get(namespace, remoteId)) ||
      sql.findByHash.get(namespace, file.hash, Number(options.reuse ?? 0), kind ?? 'uploaded');
    const values = {
      ...file,
      id: known ? known.id : generateId('mat'),
      namespace,
      kind,
      remoteId,
      remoteKind,
      remoteUrl,
      mimeType: options.mimeType,
      originalName: options.originalName,
      displayName: options.displayName ?? removeExtension(basename(options.originalName)),
      generationMeta: writeGenerationMeta(options.generationMeta),
      details: options.details ? JSON.stringify(options.details) : null,
      createdAt,
      time: now(),
    };
    if (!remoteId) this.#uploads.setDeleted(file.hash, false, namespace);
    const row = (known ? sql.update : sql.insert).get(values);
    if (!row) throw new Error('Failed to record material');
    return rowToMaterial(row);
  }
}

interface AssetFile {
  readonly hash: string;
  readonly assetPath: string;
  readonly size: number;
}

type ImportValues = Readonly<Record<string, string | number | null>>;

function prepareStatements(db: Connection) {
  return {
    findRemote: db.prepare<[string, string], { id: string }>(
      'SELECT id FROM materials WHERE namespace = ? AND remote_id = ?',
    ),
    // Images whose record was restored by a repair have no name, and may be of any kind.
    findByHash: db.prepare<[string, string, number, string], { id: string }>(`
      SELECT id FROM materials
      WHERE namespace = ? AND hash = ? AND (? OR (remote_id IS NULL AND (kind = ? OR original_name IS NULL)))
      ORDER BY remote_id`),
    insert: db.prepare<ImportValues, MaterialRow>(`
      INSERT INTO materials (
        id, namespace, kind, remote_id, remote_kind, remote_url, sync_status, display_name, original_name, mime_type,
        size_bytes, generation_meta_json, details_json, hash, asset_path, created_at, updated_at, last_used_at, synced_at
      ) VALUES (
        @id, @namespace, coalesce(@kind, 'uploaded'), @remoteId, @remoteKind, @remoteUrl,
        iif(@remoteId IS NULL, 'local', 'synced'), @displayName, @originalName, @mimeType,
        @size, @generationMeta, @details, @hash, @assetPath, coalesce(@createdAt, @time), @time,
        iif(@remoteId IS NULL, @time, coalesce(@createdAt, @time)), iif(@remoteId IS NULL, NULL, @time)
      )
      RETURNING *`),
    // Given values replace stored ones, except names and the time of creation. Names are only missing after a repair.
    update: db.prepare<ImportValues, MaterialRow>(`
      UPDATE materials SET
        kind = coalesce(@kind, kind), remote_id = coalesce(@remoteId, remote_id),
        remote_kind = coalesce(@remoteKind, remote_kind), remote_url = coalesce(@remoteUrl, remote_url),
        sync_status = iif(@remoteId IS NULL, sync_status, 'synced'), sync_error = NULL,
        synced_at = iif(@remoteId IS NULL, synced_at, @time),
        generation_meta_json = coalesce(@generationMeta, generation_meta_json),
        details_json = coalesce(@details, details_json),
        display_name = coalesce(display_name, @displayName), original_name = coalesce(original_name, @originalName),
        hash = @hash, asset_path = @assetPath, mime_type = @mimeType, size_bytes = @size,
        last_used_at = iif(@remoteId IS NULL, @time, coalesce(last_used_at, @createdAt, created_at)),
        updated_at = @time
      WHERE id = @id
      RETURNING *`),
  };
}
