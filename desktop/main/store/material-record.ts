import type { CloudMaterialKind, DesktopMaterial, MaterialKind } from '@/desktop/shared/materials';
import { toMaterialUrl } from '@/lib/materials/material-url';
import { isRecord } from '@/lib/utils/records';
import { readGenerationMeta } from './generation-meta';
import { parseStored } from './stored-json';

export interface MaterialRow {
  readonly id: string;
  readonly namespace: string;
  readonly kind: MaterialKind;
  readonly remote_id: string | null;
  readonly remote_kind: CloudMaterialKind | null;
  readonly remote_url: string | null;
  readonly sync_status: 'local' | 'synced' | '';
  readonly sync_error: string | null;
  readonly display_name: string | null;
  readonly original_name: string | null;
  readonly mime_type: string;
  readonly size_bytes: number;
  readonly width: number | null;
  readonly height: number | null;
  readonly generation_meta_json: string | null;
  readonly details_json: string | null;
  readonly hash: string;
  readonly asset_path: string;
  readonly created_at: number;
  readonly updated_at: number;
  readonly last_used_at: number | null;
  readonly synced_at: number | null;
}

export function rowToMaterial(row: MaterialRow): DesktopMaterial {
  const details = parseStored<unknown>(row.details_json);
  return {
    id: row.id,
    namespace: row.namespace,
    kind: row.kind,
    remoteId: row.remote_id,
    remoteKind: row.remote_kind,
    remoteUrl: row.remote_url,
    syncStatus: row.sync_status || 'local',
    syncError: row.sync_error,
    displayName: row.display_name,
    originalName: row.original_name,
    mimeType: row.mime_type,
    sizeBytes: row.size_bytes,
    width: row.width,
    height: row.height,
    hash: row.hash,
    assetUrl: toMaterialUrl(row.id),
    createdAt: row.created_at,
    updatedAt: row.updated_at,
    lastUsedAt: row.last_used_at,
    syncedAt: row.synced_at,
    generationMeta: readGenerationMeta(row.generation_meta_json),
    details: isRecord(details) ? details : {},
  };
}
