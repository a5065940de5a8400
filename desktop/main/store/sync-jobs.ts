// Pending work for the sync with the cloud. Rows about deletions are kept for good: while one exists, the cloud copy is
// neither imported again nor updated.
import type { JsonData } from '@/desktop/shared/data';
import type { StorageNamespace } from '@/desktop/shared/status';
import type { DesktopSyncJob, DesktopSyncJobRequest } from '@/desktop/shared/sync';
import type { IconSetItemEdits } from '@/lib/icon-set/icon-set-spec';
import { isRecord } from '@/lib/utils/records';
import { generateId, now } from '../storage-helpers';
import { assertExpectedNamespace } from './account';
import { type Connection, clampLimit, prepareOnce } from './database';
import { parseStored, toRecords } from './stored-json';

interface SyncJobRow {
  readonly id: string;
  readonly namespace: string;
  readonly kind: string;
  readonly remote_id: string | null;
  readonly status: string;
  readonly payload_json: string;
  readonly attempts: number;
  readonly created_at: number;
  readonly updated_at: number;
}

export class SyncJobs {
  readonly #sql;

  constructor(db: Connection) {
    this.#sql = prepareOnce(() => prepareStatements(db));
  }

  /** Replaces the content of a job with the same kind and remote id, which keeps its id and attempts. */
  record(request: DesktopSyncJobRequest, namespace: StorageNamespace): DesktopSyncJob {
    assertExpectedNamespace(request.expectedNamespace, namespace);
    const { kind, remoteId = null, status = 'failed', payload } = request;
    const time = now();
    const row = this.#sql().record.get({
      id: generateId('sync'),
      namespace,
      kind,
      remoteId,
      status,
      payload: JSON.stringify(payload),
      time,
    });
    if (!row) throw new Error('Failed to record sync job');
    return toSyncJob(row);
  }

  /** An empty status lists every job. */
  list(status: string, limit: number, namespace: StorageNamespace): DesktopSyncJob[] {
    return toRecords(this.#sql().list.all({ namespace, status, limit: clampLimit(limit) }), toSyncJob);
  }

  markFailed(id: string, payload: JsonData | undefined, namespace: StorageNamespace): DesktopSyncJob | null {
    const text = payload === undefined ? null : JSON.stringify(payload);
    const row = this.#sql().markFailed.get({ id, namespace, payload: text, time: now() });
    return row ? toSyncJob(row) : null;
  }

  /** With `expectedPayload`, a job that was changed in the meantime is kept. */
  delete(id: string, expectedPayload: JsonData | undefined, namespace: StorageNamespace): boolean {
    const text = expectedPayload === undefined ? null : JSON.stringify(expectedPayload);
    return this.#sql().delete.run({ id, namespace, payload: text }).changes > 0;
  }

  /** Deletes the jobs for failed downloads and uploads. Renames, edits and deletions are kept. */
  clear(namespace: StorageNamespace): void {
    this.#sql().clear.run(namespace);
  }

  find(kind: string, remoteId: string, namespace: StorageNamespace): DesktopSyncJob | null {
    const row = this.#sql().find.get(namespace, kind, remoteId);
    return row ? toSyncJob(row) : null;
  }

  /** Ignores the job's status because a completed deletion still counts. */
  has(kind: string, remoteId: string, namespace: StorageNamespace): boolean {
    return this.#sql().find.get(namespace, kind, remoteId) !== undefined;
  }

  /** Returns the edits of a material's icons that the cloud doesn't have yet. */
  pendingIconEdits(materialId: string, namespace: StorageNamespace): IconSetItemEdits {
    const row = this.#sql().find.get(namespace, 'iconset-items', materialId);
    const payload = parseStored<{ edits?: IconSetItemEdits }>(row?.payload_json);
    return isRecord(payload?.edits) ? payload.edits : {};
  }
}

function prepareStatements(db: Connection) {
  return {
    record: db.prepare<Record<string, string | number | null>, SyncJobRow>(`
      INSERT INTO sync_jobs (id, namespace, kind, remote_id, status, payload_json, attempts, created_at, updated_at)
      VALUES (@id, @namespace, @kind, @remoteId, @status, @payload, 0, @time, @time)
      ON CONFLICT (namespace, kind, remote_id) WHERE remote_id IS NOT NULL DO UPDATE
        SET status = excluded.status, payload_json = excluded.payload_json, updated_at = excluded.updated_at
      RETURNING *`),
    list: db.prepare<{ namespace: string; status: string; limit: number }, SyncJobRow>(`
      SELECT * FROM sync_jobs WHERE namespace = @namespace AND (@status = '' OR status = @status)
      ORDER BY updated_at, rowid LIMIT @limit`),
    markFailed: db.prepare<{ id: string; namespace: string; payload: string | null; time: number }, SyncJobRow>(`
      UPDATE sync_jobs SET status = 'failed', attempts = attempts + 1, updated_at = @time,
        payload_json = coalesce(@payload, payload_json)
      WHERE id = @id AND namespace = @namespace
      RETURNING *`),
    delete: db.prepare<{ id: string; namespace: string; payload: string | null }>(`
      DELETE FROM sync_jobs
      WHERE id = @id AND namespace = @namespace AND (@payload IS NULL OR payload_json = @payload)`),
    clear: db.prepare<[string]>(
      "DELETE FROM sync_jobs WHERE namespace = ? AND kind IN ('material-import', 'history-import')",
    ),
    find: db.prepare<[string, string, string], SyncJobRow>(
      'SELECT * FROM sync_jobs WHERE namespace = ? AND kind = ? AND remote_id = ?',
    ),
  };
}

function toSyncJob(row: SyncJobRow): DesktopSyncJob {
  return {
    id: row.id,
    namespace: row.namespace,
    kind: row.kind,
    remoteId: row.remote_id,
    status: row.status,
    payload: JSON.parse(row.payload_json),
    attempts: row.attempts,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
  };
}
