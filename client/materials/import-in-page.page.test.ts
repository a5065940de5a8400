import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { paintPicture } from '@/lib/testing/test-images';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { getUploadedImages } from '../page-db/materials-db';
import { clearPageDatabases } from '../page-db/testing/clear-page-databases';
import { importFileInPage } from './import-in-page';

const PICTURE = paintPicture(12, 8, (context) => context.fillRect(0, 0, 6, 8));
const createFile = async () => new File([await (await fetch(PICTURE)).blob()], 'rocket.png', { type: 'image/png' });

beforeEach(async () => {
  await clearPageDatabases();
  localStorage.clear();
  useSessionStore.getState().reset();
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'log').mockReturnValue();
});
afterEach(() => vi.restoreAllMocks());

test('what is no picture is refused', async () => {
  await expect(importFileInPage(new File(['x'], 'notes.png', { type: 'image/png' }))).rejects.toThrow('notes.png');
  expect(await getUploadedImages()).toEqual([]);
});

test('an image that can be stored nowhere is there as long as the page', async () => {
  vi.spyOn(indexedDB, 'open').mockImplementation(() => {
    throw new DOMException('No storage in private windows', 'SecurityError');
  });
  expect(await importFileInPage(await createFile())).toMatchObject({ url: PICTURE });
  await expect(importFileInPage(await createFile(), { mustBeKept: true })).rejects.toThrow('IndexedDB');
});

test('an image of somebody who has left neither shows up nor goes into the next account', async () => {
  useSessionStore.getState().setSession(sampleSession('ada'));
  const file = await createFile();
  const askService = vi.spyOn(window, 'fetch').mockImplementation(async () => {
    useSessionStore.getState().setSession(sampleSession('bob'));
    return Response.json({ found: false });
  });
  await expect(importFileInPage(file)).rejects.toThrow('account');
  expect(askService.mock.calls.map(([url]) => String(url))).toEqual([expect.stringContaining('by-hash')]);
  expect(await getUploadedImages(10, 'bob')).toEqual([]);
});
