import type { StorageNamespace } from '@/desktop/shared/status';
import { generateId, now } from '../storage-helpers';
import { type Connection, prepareOnce } from './database';

export type ExportLogKind = 'desktop' | 'desktop-directory' | 'mcp';

/** Logs every file and folder that the host exports. */
export class ExportLog {
  readonly #insert;

  constructor(db: Connection) {
    this.#insert = prepareOnce(() =>
      db.prepare<[string, string, string, string, number, number]>(
        'INSERT INTO exports (id, namespace, kind, output_path, bytes_written, created_at) VALUES (?, ?, ?, ?, ?, ?)',
      ),
    );
  }

  record(outputPath: string, bytesWritten: number, kind: ExportLogKind, namespace: StorageNamespace): void {
    this.#insert().run(generateId('exp'), namespace, kind, outputPath, bytesWritten, now());
  }
}
