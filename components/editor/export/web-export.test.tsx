// The Export button of pages without a host.
import { unzipSync } from 'fflate';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { getHistoryEntries } from '@/client/page-db/history-db';
import { clearPageDatabases } from '@/client/page-db/testing/clear-page-databases';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { getAllPresets } from '@/lib/generator/presets';
import { paintArea, paintImage } from '@/lib/testing/test-images';
import { useEditorStore } from '@/stores/editor';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { useToast } from '@/stores/toast';
import { EXPORT_SUCCESS_EVENT } from './download-icon-pack';
import { useIconPackExport } from './use-icon-pack-export';

const editor = useEditorStore.getState;
const SOURCE = paintImage(32, 32, (context) => context.fillRect(4, 4, 20, 20));
const downloads: { readonly name: string; readonly url: string }[] = [];
const counted = vi.fn();

beforeEach(async () => {
  await clearPageDatabases();
  localStorage.clear();
  editor().resetEditor();
  useSessionStore.getState().reset();
  editor().setUploadedImages([{ id: 'local-1', file: null, preview: SOURCE, displayName: 'My Logo' }]);
  editor().setCurrentSourceImageId('local-1');
  editor().setSelectedPresets(['chrome-extension']);
  downloads.length = 0;
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    downloads.push({ name: this.download, url: this.href });
  });
  counted.mockReset();
  window.addEventListener(EXPORT_SUCCESS_EVENT, counted);
});
afterEach(() => {
  window.removeEventListener(EXPORT_SUCCESS_EVENT, counted);
  vi.restoreAllMocks();
});

async function startExport() {
  const { result } = await renderHook(() => [useIconPackExport(getAllPresets()), useToast()] as const, {
    wrapper: TestLanguage,
  });
  await result.current[0].startExport();
  await vi.waitFor(() => expect(editor().isGenerating).toBe(false));
  return result.current[1].toasts;
}

test('one archive is downloaded, and the export is remembered', async () => {
  const archive = vi.fn<(blob: Blob) => void>();
  const createObjectURL = URL.createObjectURL;
  vi.spyOn(URL, 'createObjectURL').mockImplementation((blob) => {
    if (blob instanceof Blob && blob.type === 'application/zip') archive(blob);
    return createObjectURL(blob);
  });
  const toasts = await startExport();
  expect(downloads).toMatchObject([{ name: expect.stringMatching(/^glimbra-My-Logo-\d{8}\.zip$/) }]);
  expect(toasts).toContainEqual(expect.objectContaining({ description: downloads[0]?.name }));
  const files = unzipSync(new Uint8Array((await archive.mock.calls[0]?.[0].arrayBuffer()) ?? []));
  expect(Object.keys(files)).toContain('images/icon-128.png');
  expect(await getHistoryEntries()).toMatchObject([
    {
      imageName: 'My Logo',
      imagePreview: SOURCE,
      selectedPresets: ['chrome-extension'],
      sourceImageId: 'local-1',
      previewImage: expect.stringMatching(/^data:image\/png/),
      storageUserId: 'guest',
    },
  ]);
  expect(editor()).toMatchObject({ hasUnsavedChanges: false, error: null });
});

test('the user is told when the archive contains only selected sizes', async () => {
  editor().setSelectedSizes({ 'chrome-extension': new Set(['images/icon-16.png']) });
  const toasts = await startExport();
  expect(toasts[0]?.description).toBe(`${downloads[0]?.name} · Only the selected sizes were exported.`);
});

test.each([
  ['its own image, even if the user has chosen the next one', { preview: paintArea('red') }, 'My Logo'],
  ["its image's new name, if the user renames it in the meantime", { preview: SOURCE }, 'Moon'],
])('an export is named after %s', async (_, image, name) => {
  const change = () => editor().setUploadedImages([{ id: 'local-2', file: null, ...image, displayName: 'Moon' }]);
  onTestFinished(useEditorStore.subscribe(({ isGenerating }) => isGenerating, change));
  await startExport();
  expect(downloads).toMatchObject([{ name: expect.stringContaining(`glimbra-${name.replace(' ', '-')}-`) }]);
  expect(await getHistoryEntries()).toMatchObject([{ imageName: name }]);
});

test('repeating an export moves its entry up, and another style creates a new entry', async () => {
  await startExport();
  const [first] = await getHistoryEntries();
  await startExport();
  const [again, ...others] = await getHistoryEntries();
  expect([again?.id, others]).toEqual([first?.id, []]);
  expect(again?.timestamp).toBeGreaterThan(first?.timestamp ?? 0);
  editor().updateIconScale(50);
  await startExport();
  expect(await getHistoryEntries()).toHaveLength(2);
});

test("an export is never added to another user's history", async () => {
  useSessionStore.getState().setSession(sampleSession('ada'));
  const saved = Promise.withResolvers<void>();
  vi.mocked(HTMLAnchorElement.prototype.click).mockImplementation(() => {
    useSessionStore.getState().setSession(sampleSession('bob'));
    saved.resolve();
  });
  await startExport();
  await saved.promise;
  expect([await getHistoryEntries(1, 'ada'), await getHistoryEntries(1, 'bob')]).toEqual([[], []]);
});

test('an image with a blob URL is stored with its data', async () => {
  const url = URL.createObjectURL(await (await fetch(SOURCE)).blob());
  editor().setUploadedImages([{ id: 'ai_1', file: null, preview: url }]);
  await startExport();
  expect(await getHistoryEntries()).toMatchObject([{ imagePreview: SOURCE }]);
});

test("an export succeeds even if the page can't store the history", async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(indexedDB, 'open').mockImplementation(() => {
    throw new DOMException('No storage in private windows', 'SecurityError');
  });
  await startExport();
  expect(downloads).toHaveLength(1);
  expect(editor().error).toBeNull();
});

test('the cloud stores the exports of images that it has', async () => {
  useSessionStore.getState().setSession(sampleSession('ada'));
  editor().setCurrentSourceImageId('up_1');
  const sent: unknown[] = [];
  const realFetch = window.fetch;
  vi.spyOn(window, 'fetch').mockImplementation(async (input, options) => {
    if (input === '/api/user/preferences') return Response.json({ preferences: {} });
    if (input !== '/api/history') return realFetch(input, options);
    sent.push(JSON.parse(String(options?.body)));
    return Response.json({ generation: { id: 'gen_1' } });
  });
  await startExport();
  await expect.poll(() => sent).toMatchObject([{ sourceImageId: 'up_1', displayName: 'My Logo' }]);
  const [entry] = await getHistoryEntries(1, 'ada');
  expect(sent).toMatchObject([{ exportId: entry?.exportId }]);
});

test.each([
  ['seo-png-to-ico', 'true', 1],
  ['seo-png-to-ico', 'false', 0],
  ['seo-unknown', 'true', 0],
  ['landing', 'true', 0],
])('exports are counted only for tool pages, and only if allowed: %s, %s', async (referrer, isAllowed, count) => {
  const initialUrl = location.href;
  onTestFinished(() => history.replaceState(null, '', initialUrl));
  history.replaceState(null, '', `?ref=${referrer}`);
  localStorage.setItem('privacy-analytics', isAllowed);
  await startExport();
  expect(counted).toHaveBeenCalledTimes(count);
});
