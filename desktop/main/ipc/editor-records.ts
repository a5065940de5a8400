// Projects, the export history, the editor's state and the notes of pages.
import { mergeEditorSnapshots } from '@/lib/generator/merge-editor-snapshots';
import type { HostBridge } from '../bridge-handlers';
import { assertExpectedNamespace } from '../store/account';
import { assertRecord } from './assertions';
import type { DesktopIpcOptions } from './options';

export function registerEditorRecordHandlers(
  bridge: HostBridge,
  { store, takeOverEditorSnapshot, noteUnsavedWork }: DesktopIpcOptions,
): void {
  bridge.handle('desktop:projects:create', (request) => store.createProject(request));
  bridge.handle('desktop:projects:save', (request) => store.saveProject(request));
  bridge.handle('desktop:projects:list', ({ limit }) => store.listProjects(limit));

  bridge.handle('desktop:history:create', ({ displayName, snapshot, exportId, previewImage }) =>
    store.createHistorySnapshot(displayName || null, snapshot, exportId || null, previewImage || null),
  );
  bridge.handle('desktop:history:list', ({ limit, offset }) => store.listHistory(limit, undefined, offset));
  bridge.handle('desktop:history:restore', ({ id }) => store.getHistorySnapshot(id));
  bridge.handle('desktop:history:rename', ({ id, displayName }) => store.renameHistorySnapshot(id, displayName));
  bridge.handle('desktop:history:delete', ({ id }) => ({ deleted: store.deleteHistorySnapshot(id) }));

  bridge.handle('desktop:editor:get-current-snapshot', () => store.getCurrentEditorSnapshot());
  bridge.handle('desktop:editor:take-over-snapshot', () => takeOverEditorSnapshot());
  bridge.handle('desktop:editor:has-held-snapshot', () => store.hasHeldEditorSnapshot());
  bridge.handle('desktop:editor:take-held-snapshot', ({ isWanted }) => store.takeHeldEditorSnapshot(isWanted));
  bridge.handle('desktop:editor:set-current-snapshot', (message) => {
    assertRecord(message);
    const { known, owner, ...snapshot } = message;
    assertExpectedNamespace(owner, store.getActiveNamespace());
    assertRecord(snapshot.processingOptions);
    const stored = known ? store.getCurrentEditorSnapshot() : null;
    return store.setCurrentEditorSnapshot(known && stored ? mergeEditorSnapshots(known, snapshot, stored) : snapshot);
  });
  bridge.handle('desktop:editor:note-unsaved', ({ isUnsaved, owner }) => noteUnsavedWork(isUnsaved, owner));

  bridge.handle('desktop:notes:read', ({ owner, name }) => store.readNote(owner, name));
  bridge.handle('desktop:notes:write', ({ owner, name, text }) => store.writeNote(owner, name, text));
  bridge.handle('desktop:notes:forget', ({ owner }) => store.forgetNotes(owner));
}
