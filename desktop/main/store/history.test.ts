import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { DesktopRemoteHistoryRequest } from '@/desktop/shared/editor-records';
import { createTestSnapshot, openTestStore, removeTestStores } from '../testing/test-store';
import type { DesktopStore } from './desktop-store';

let store: DesktopStore;
beforeEach(async () => {
  store = await openTestStore();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  removeTestStores();
});

const setTime = (now: number) => vi.useFakeTimers({ now, toFake: ['Date'] });
const signIn = () => store.setSignedInUser({ id: 'a', email: null, name: null });
const snapshot = createTestSnapshot({});
const other = createTestSnapshot({ selectedPresets: ['android'] });
const cloud = (change: Partial<DesktopRemoteHistoryRequest> = {}): DesktopRemoteHistoryRequest => ({
  remoteId: 'cloud_1',
  snapshot,
  ...change,
});

describe('projects', () => {
  it('are created without an id, and updated with one', () => {
    setTime(1000);
    const project = store.saveProject({ name: 'Icon', filePath: '/icon.glimbra', snapshot });
    const { processingOptions, selectedPresets, selectedSizes, customSizes } = snapshot;
    expect(project).toEqual({
      id: expect.stringMatching(/^proj_[\w-]{16}$/),
      namespace: 'guest',
      name: 'Icon',
      filePath: '/icon.glimbra',
      sourceMaterialId: null,
      processingOptions,
      selectedPresets,
      selectedSizes,
      customSizes,
      createdAt: 1000,
      updatedAt: 1000,
    });
    setTime(2000);
    const saved = store.saveProject({ id: project.id, name: '', snapshot: other });
    expect(saved).toEqual({ ...project, name: 'Untitled', selectedPresets: ['android'], updatedAt: 2000 });
    const created = store.createProject({ id: project.id, snapshot });
    expect(created.id).not.toBe(project.id);
    expect(store.listProjects()).toEqual([created, saved]);
    expect(store.listProjects(0)).toHaveLength(1);
  });

  it("of another owner can't be overwritten", () => {
    const { id } = store.saveProject({ snapshot });
    signIn();
    expect(() => store.saveProject({ id, snapshot })).toThrow('Project not found in the active Desktop namespace');
    expect(store.listProjects()).toEqual([]);
  });
});

describe('history', () => {
  it('has one entry per editor state, with the latest name and preview', () => {
    setTime(1000);
    const first = store.createHistorySnapshot('First', snapshot, 'exp_1', 'data:1');
    setTime(2000);
    const again = store.createHistorySnapshot(null, snapshot, null, 'data:2');
    expect(again).toEqual({ ...first, previewImage: 'data:2', updatedAt: 2000 });
    store.createHistorySnapshot(null, other);
    expect(store.listHistory()).toHaveLength(2);
  });

  it('gives new entries the same creation and update time', () => {
    let time = 1000;
    vi.spyOn(Date, 'now').mockImplementation(() => time++);
    for (const entry of [store.createHistorySnapshot(null, other), store.createRemoteHistory(cloud())]) {
      expect(entry.createdAt).toBe(entry.updatedAt);
    }
  });

  it('lists the newest first, in pages', () => {
    const ids = Array.from({ length: 5 }, (_, index) => {
      setTime(1000 + index);
      return store.createHistorySnapshot(null, createTestSnapshot({ currentSourceImageId: `${index}` })).id;
    }).reverse();
    const list = (limit?: number, offset?: number) => store.listHistory(limit, 'guest', offset).map(({ id }) => id);
    expect(list()).toEqual(ids);
    expect(list(0)).toEqual(ids.slice(0, 1));
    expect(list(2.5, 1.9)).toEqual(ids.slice(1, 3));
    expect(list(1000, -3)).toEqual(ids);
  });

  it("of another owner can't be accessed", () => {
    const { id } = store.createHistorySnapshot('First', snapshot);
    signIn();
    expect(store.getHistorySnapshot(id)).toBeNull();
    expect(store.deleteHistorySnapshot(id)).toBe(false);
    expect(() => store.renameHistorySnapshot(id, 'Mine')).toThrow('History entry not found');
    expect(store.createHistorySnapshot('Second', snapshot).id).not.toBe(id);
  });

  it('records renames and deletions for the cloud', () => {
    const { id, updatedAt } = store.createRemoteHistory(cloud({ displayName: 'Old' }));
    expect(store.renameHistorySnapshot(id, 'Mine')).toMatchObject({ displayName: 'Mine', updatedAt });
    expect(store.createRemoteHistory(cloud({ displayName: 'Old' }))).toMatchObject({ id, displayName: 'Mine' });
    expect(store.deleteHistorySnapshot(id)).toBe(true);
    expect(store.listSyncJobs()).toMatchObject([
      { kind: 'history-rename', remoteId: id, payload: { displayName: 'Mine' } },
      { kind: 'history-delete', remoteId: 'cloud_1', payload: {} },
    ]);
    expect(() => store.createRemoteHistory(cloud())).toThrow('Desktop history was deleted');
  });
});

describe('an entry from the cloud', () => {
  it('is added with its data', () => {
    setTime(9000);
    const entry = store.createRemoteHistory(cloud({ exportId: 'exp_1', createdAt: 1000, displayName: null }));
    expect(entry).toMatchObject({ remoteId: 'cloud_1', exportId: 'exp_1', createdAt: 1000, updatedAt: 9000 });
    expect(store.getHistorySnapshot(entry.id)).toEqual(entry);
  });

  it.each<[string, string | null, Partial<DesktopRemoteHistoryRequest>]>([
    ['of the same export', 'exp_1', { exportId: 'exp_1', snapshot: other }],
    ['of the same editor state', null, {}],
  ])('gives its id to the local entry %s', (_, exportId, change) => {
    const local = store.createHistorySnapshot('Mine', snapshot, exportId, 'data:1');
    const entry = store.createRemoteHistory(cloud(change));
    expect(entry).toMatchObject({ id: local.id, remoteId: 'cloud_1', displayName: 'Mine', previewImage: 'data:1' });
    expect(store.listHistory()).toEqual([entry]);
  });

  it('gives its id to the uploaded entry, whose sizes are kept on request', () => {
    const sizes = { selectedSizes: { ios: ['one'] }, customSizes: { ios: [{ name: 'own', width: 5, height: 5 }] } };
    const local = store.createHistorySnapshot(null, createTestSnapshot(sizes));
    const request = cloud({ localHistoryId: local.id, snapshot: other, preserveExportSelections: true });
    expect(store.createRemoteHistory(request)).toMatchObject({ id: local.id, snapshot: { ...other, ...sizes } });
    expect(store.createRemoteHistory(cloud({ snapshot: other })).snapshot).toEqual(other);
  });

  it("deleted during its upload doesn't come back with the next sync", () => {
    const { id } = store.createHistorySnapshot(null, snapshot);
    store.deleteHistorySnapshot(id);
    const uploaded = cloud({ localHistoryId: id });
    expect(() => store.createRemoteHistory(uploaded)).toThrow('Desktop history was deleted during upload');
    expect(store.isRemoteDeleted('history-delete', 'cloud_1')).toBe(true);
    expect(() => store.createRemoteHistory(cloud())).toThrow('Desktop history was deleted');
    expect(store.listHistory()).toEqual([]);
  });

  it('meant for another account is refused', () => {
    const request = cloud({ expectedNamespace: 'user:a' });
    expect(() => store.createRemoteHistory(request)).toThrow('Desktop account changed during sync');
    expect(store.createRemoteHistory(cloud({ expectedNamespace: '' })).namespace).toBe('guest');
  });
});

it('keeps one editor state for each owner', () => {
  expect(store.getCurrentEditorSnapshot()).toBeNull();
  expect(store.setCurrentEditorSnapshot(snapshot)).toBe(snapshot);
  signIn();
  expect(store.getCurrentEditorSnapshot()).toBeNull();
  store.continueAsGuest();
  expect(store.getCurrentEditorSnapshot()).toEqual(snapshot);
  store.setSetting('desktop_current_editor_snapshot:guest', '{');
  expect(store.getCurrentEditorSnapshot()).toBeNull();
});

it('returns all work that was set aside, newest first, except work whose image was deleted', async () => {
  const open = async (name: string) => {
    const { id, assetUrl } = await store.importMaterialBytes(Buffer.from(name), { fileName: `${name}.png` });
    store.setCurrentEditorSnapshot(createTestSnapshot({ currentSourceImageUrl: assetUrl, currentSourceImageId: id }));
    return id;
  };
  const logo = await open('logo');
  store.holdEditorSnapshot();
  const draft = await open('draft');
  store.holdEditorSnapshot();
  store.deleteMaterial(draft);
  store.deleteMaterial(await open('sketch'));
  store.holdEditorSnapshot();
  const badge = await open('badge');
  store.holdEditorSnapshot();
  const take = () => store.takeHeldEditorSnapshot()?.currentSourceImageId;
  expect([take(), take(), take()]).toEqual([badge, logo, undefined]);
  expect(store.hasHeldEditorSnapshot()).toBe(false);
});

it('lets an earlier version open the newest work that was set aside, and keeps the rest', () => {
  const show = (currentSourceImageUrl: string) => createTestSnapshot({ currentSourceImageUrl });
  for (const image of ['/logo', '/draft', '/badge']) {
    store.setCurrentEditorSnapshot(show(image));
    store.holdEditorSnapshot();
  }
  const known = 'desktop_held_editor_snapshot:guest';
  expect(JSON.parse(store.getSetting(known) ?? '')).toEqual(show('/badge'));
  store.deleteSetting(known); // as the earlier version does
  const take = () => store.takeHeldEditorSnapshot();
  expect([take(), take(), take()]).toEqual([show('/draft'), show('/logo'), null]);
});

it('offers work again when the page that opened it crashed', () => {
  const work = createTestSnapshot({ currentSourceImageUrl: '/logo' });
  store.setCurrentEditorSnapshot(work);
  store.holdEditorSnapshot();
  store.setCurrentEditorSnapshot(createTestSnapshot({}));
  expect(store.takeHeldEditorSnapshot(true)).toEqual(work);
  expect(store.hasHeldEditorSnapshot()).toBe(false);
  store.holdUnsavedWork(); // the next start
  expect(store.takeHeldEditorSnapshot()).toEqual(work);
  store.holdUnsavedWork();
  expect(store.hasHeldEditorSnapshot()).toBe(false);
});

it("sets aside an account's unsaved work at the sign-in, and the open work when the earlier work is restored", () => {
  const show = (currentSourceImageUrl: string) => createTestSnapshot({ currentSourceImageUrl });
  store.setCurrentEditorSnapshot(show('/earlier'), 'user:a');
  store.noteUnsavedWork(true, 'user:a');
  signIn();
  store.setCurrentEditorSnapshot(show('/of-a-guest'));
  store.noteUnsavedWork(true);
  signIn(); // the session was renewed
  expect(store.takeHeldEditorSnapshot(true)).toEqual(show('/earlier'));
  expect(store.takeHeldEditorSnapshot()).toEqual(show('/of-a-guest'));
  expect(store.hasHeldEditorSnapshot()).toBe(false);
});

it('sets aside an icon of a guest who has signed in, even while only the guest owns its image', async () => {
  const { id, assetUrl } = await store.importMaterialBytes(Buffer.from('logo'), { fileName: 'logo.png' });
  const work = createTestSnapshot({ currentSourceImageUrl: assetUrl, currentSourceImageId: id });
  signIn();
  store.setCurrentEditorSnapshot(work);
  store.noteUnsavedWork(true);
  store.holdUnsavedWork(); // the next start
  expect(store.takeHeldEditorSnapshot()).toEqual(work);
});

it('leaves unsaved work where it is while the disk is full', () => {
  const selectedPresets = ['large'.repeat(20_000)];
  store.setCurrentEditorSnapshot(createTestSnapshot({ currentSourceImageUrl: '/logo', selectedPresets }));
  store.noteUnsavedWork(true);
  store.db.pragma('max_page_count = 1'); // SQLite uses the current number of pages instead
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  store.holdUnsavedWork();
  expect(warn).toHaveBeenCalledOnce();
  warn.mockRestore();
  expect(store.hasHeldEditorSnapshot()).toBe(false);
  store.db.pragma('max_page_count = 100000');
  store.holdUnsavedWork();
  expect(store.hasHeldEditorSnapshot()).toBe(true);
});

it('writes nothing when the note about unsaved work stays the same', () => {
  const changes = store.db.prepare('SELECT total_changes()').pluck();
  store.noteUnsavedWork(true);
  const before = changes.get();
  store.noteUnsavedWork(true);
  expect(changes.get()).toBe(before);
  store.noteUnsavedWork(false);
  expect(changes.get()).not.toBe(before);
});

it('logs every export under its owner', () => {
  store.recordExport('/icons', 0, 'desktop-directory');
  signIn();
  store.recordExport('/icon.png', 12);
  expect(store.db.prepare('SELECT namespace, kind, output_path, bytes_written FROM exports').raw().all()).toEqual([
    ['guest', 'desktop-directory', '/icons', 0],
    ['user:a', 'mcp', '/icon.png', 12],
  ]);
});

it('skips damaged rows in lists', () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const damage = (table: string, column: string, id: string) =>
    store.db.prepare(`UPDATE ${table} SET ${column} = '{' WHERE id = ?`).run(id);
  const entries = [snapshot, other].map((state) => store.createHistorySnapshot(null, state));
  const projects = ['a', 'b'].map((name) => store.saveProject({ name, snapshot }));
  const jobs = ['a', 'b'].map((remoteId) => store.recordSyncJob({ kind: 'material-import', remoteId, payload: {} }));
  damage('history', 'snapshot_json', entries[0]?.id ?? '');
  damage('projects', 'selected_sizes_json', projects[0]?.id ?? '');
  damage('sync_jobs', 'payload_json', jobs[0]?.id ?? '');
  expect([store.listHistory(), store.listProjects(), store.listSyncJobs()]).toEqual([
    [entries[1]],
    [projects[1]],
    [jobs[1]],
  ]);
});
