// Edit files in pages without a host, which use the browser's own dialogs.
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getUploadedImages } from '@/client/page-db/materials-db';
import { clearPageDatabases } from '@/client/page-db/testing/clear-page-databases';
import { en } from '@/i18n/dictionaries/en';
import { createDefaultProcessingOptions } from '@/lib/generator/processing-options';
import { paintImage } from '@/lib/testing/test-images';
import { useEditorStore } from '@/stores/editor';
import { useSessionStore } from '@/stores/session';
import { exportEditAsPng, openEditFile, saveEditFile } from './edit-files';

const editor = useEditorStore.getState;
const texts = { ...en.iconGenerator.preview.fileMenu, tooMany: { layers: 'Too many', stops: 'Too many' } };
const IMAGE = paintImage(12, 8, (context) => context.fillRect(0, 0, 6, 8));
/** The files that the user saves, in the page's private file system. */
let saved: FileSystemFileHandle[];

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  await clearPageDatabases();
  editor().resetEditor();
  useSessionStore.getState().setInitialized(); // a guest
  saved = [];
  const folder = await navigator.storage.getDirectory();
  vi.spyOn(window, 'showSaveFilePicker').mockImplementation(async ({ suggestedName }) => {
    const handle = await folder.getFileHandle(suggestedName, { create: true });
    saved.push(handle);
    return handle;
  });
});
afterEach(() => vi.restoreAllMocks());

test('a saved file opens again, with its image', async () => {
  editor().setUploadedImages([{ id: 'old', file: null, preview: IMAGE, displayName: 'Fox' }]);
  editor().setProcessingOptions({ ...createDefaultProcessingOptions(), iconScale: 70 });
  editor().setHasUnsavedChanges(true);
  await saveEditFile(texts);
  await exportEditAsPng(texts);
  expect(saved.map(({ name }) => name)).toEqual([
    expect.stringMatching(/^Fox-[\d-]+\.glimbra$/),
    expect.stringMatching(/^Fox-edit-[\d-]+\.png$/),
  ]);
  expect(editor().hasUnsavedChanges).toBe(false);

  editor().resetEditor();
  const file = await saved[0]?.getFile();
  const files = new DataTransfer();
  if (file) files.items.add(file);
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (this: HTMLInputElement) {
    this.files = files.files;
    this.dispatchEvent(new Event('change'));
  });
  await openEditFile(texts);
  const [image] = await getUploadedImages();
  expect(editor()).toMatchObject({
    error: null,
    processingOptions: { iconScale: 70 },
    currentSourceImageId: image?.id,
    currentSourceImageUrl: image?.imageUrl,
  });
});

test('a cancelled dialog changes nothing', async () => {
  editor().setUploadedImages([{ id: 'old', file: null, preview: IMAGE, displayName: 'Fox' }]);
  editor().setHasUnsavedChanges(true);
  vi.spyOn(window, 'showSaveFilePicker').mockRejectedValue(new DOMException('No', 'AbortError'));
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (this: HTMLInputElement) {
    this.dispatchEvent(new Event('cancel'));
  });
  await saveEditFile(texts);
  await openEditFile(texts);
  expect(editor()).toMatchObject({ hasUnsavedChanges: true, error: null, uploadedImages: [{ id: 'old' }] });
});
