// Named editor states.
import type { DesktopProject, DesktopProjectSaveRequest } from '@/desktop/shared/editor-records';
import type { StorageNamespace } from '@/desktop/shared/status';
import { generateId, now } from '../storage-helpers';
import { type Connection, clampLimit, prepareOnce } from './database';
import { toRecords } from './stored-json';

interface ProjectRow {
  readonly id: string;
  readonly namespace: string;
  readonly name: string;
  readonly file_path: string | null;
  readonly source_material_id: string | null;
  readonly processing_options_json: string;
  readonly selected_presets_json: string;
  readonly selected_sizes_json: string;
  readonly custom_sizes_json: string;
  readonly created_at: number;
  readonly updated_at: number;
}

export class Projects {
  readonly #sql;

  constructor(db: Connection) {
    this.#sql = prepareOnce(() => prepareStatements(db));
  }

  save({ id, name, filePath, snapshot }: DesktopProjectSaveRequest, namespace: StorageNamespace): DesktopProject {
    const stored = id ? this.#sql().get.get(id, namespace) : undefined;
    if (id && !stored) throw new Error('Project not found in the active Desktop namespace');
    const time = now();
    const row: ProjectRow = {
      id: stored?.id ?? generateId('proj'),
      namespace,
      name: name || 'Untitled',
      file_path: filePath ?? stored?.file_path ?? null,
      source_material_id: snapshot.currentSourceImageId,
      processing_options_json: JSON.stringify(snapshot.processingOptions),
      selected_presets_json: JSON.stringify(snapshot.selectedPresets),
      selected_sizes_json: JSON.stringify(snapshot.selectedSizes),
      custom_sizes_json: JSON.stringify(snapshot.customSizes),
      created_at: stored?.created_at ?? time,
      updated_at: time,
    };
    this.#sql().save.run(row);
    return toProject(row);
  }

  /** Lists the most recently saved projects first. */
  list(limit: number, namespace: StorageNamespace): DesktopProject[] {
    return toRecords(this.#sql().list.all(namespace, clampLimit(limit)), toProject);
  }

  replaceMaterial(from: string, to: string, namespace: StorageNamespace): void {
    this.#sql().replaceMaterial.run(to, namespace, from);
  }
}

function prepareStatements(db: Connection) {
  return {
    get: db.prepare<[string, string], ProjectRow>('SELECT * FROM projects WHERE id = ? AND namespace = ?'),
    save: db.prepare<ProjectRow>(`
      INSERT INTO projects (
        id, namespace, name, file_path, source_material_id, processing_options_json, selected_presets_json,
        selected_sizes_json, custom_sizes_json, created_at, updated_at
      ) VALUES (
        @id, @namespace, @name, @file_path, @source_material_id, @processing_options_json, @selected_presets_json,
        @selected_sizes_json, @custom_sizes_json, @created_at, @updated_at
      )
      ON CONFLICT (id) DO UPDATE SET
        name = excluded.name, file_path = excluded.file_path, source_material_id = excluded.source_material_id,
        processing_options_json = excluded.processing_options_json,
        selected_presets_json = excluded.selected_presets_json, selected_sizes_json = excluded.selected_sizes_json,
        custom_sizes_json = excluded.custom_sizes_json, updated_at = excluded.updated_at`),
    list: db.prepare<[string, number], ProjectRow>(
      'SELECT * FROM projects WHERE namespace = ? ORDER BY updated_at DESC, rowid DESC LIMIT ?',
    ),
    replaceMaterial: db.prepare<[string, string, string]>(
      'UPDATE projects SET source_material_id = ? WHERE namespace = ? AND source_material_id = ?',
    ),
  };
}

function toProject(row: ProjectRow): DesktopProject {
  return {
    id: row.id,
    namespace: row.namespace,
    name: row.name,
    filePath: row.file_path,
    sourceMaterialId: row.source_material_id,
    processingOptions: JSON.parse(row.processing_options_json),
    selectedPresets: JSON.parse(row.selected_presets_json),
    selectedSizes: JSON.parse(row.selected_sizes_json),
    customSizes: JSON.parse(row.custom_sizes_json),
    createdAt: row.created_at,
    updatedAt: row.updated_at,
  };
}
