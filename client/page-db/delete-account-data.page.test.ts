import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDefaultProcessingOptions } from '@/lib/generator/processing-options';
import { paintImage } from '@/lib/testing/test-images';
import { getSessionUserId, useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { deleteAccount } from '../account/leave-account';
import { importFileInPage } from '../materials/import-in-page';
import { readNote, writeNote } from '../page/notes';
import { addHistoryEntry, getHistoryCount } from './history-db';
import { getPendingUploads, getUploadedImages, saveAIImageBlob } from './materials-db';
import { materialsStore } from './materials-store';
import { clearPageDatabases } from './testing/clear-page-databases';

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'log').mockReturnValue();
  await clearPageDatabases();
});
afterEach(() => {
  useSessionStore.getState().reset();
  vi.restoreAllMocks();
});

const loseDeletion: typeof fetch = async (input) => {
  if (input === '/api/user/delete') throw new TypeError('Failed to fetch');
  return Response.json({}, { status: 401 });
};

/** Counts the user's images, pending uploads and exports. The AI images, third in the list, are those of all users. */
const count = async (userId: string) => [
  (await getUploadedImages(100, userId)).length,
  (await getPendingUploads(userId)).length,
  await materialsStore.count('aiImageBlobs'),
  await getHistoryCount(userId),
];

test.each([
  ['a successful account deletion', async () => Response.json({ success: true })],
  ['an account deletion whose response was lost', loseDeletion],
])('%s leaves nothing in the browser', async (_, respond) => {
  const image = await (await fetch(paintImage(4, 4, (context) => context.fillRect(0, 0, 4, 4)))).blob();
  const request = vi.spyOn(window, 'fetch').mockImplementation(async () => Response.json({}, { status: 503 }));
  for (const userId of ['bob', 'ada']) {
    useSessionStore.getState().setSession(sampleSession(userId));
    await writeNote(`user:${userId}`, 'paid-orders', '[]');
    await importFileInPage(new File([image], 'moon.png', { type: 'image/png' }));
    await saveAIImageBlob(`${userId}-1`, image, userId);
    const images = { previewImage: '', imagePreview: '', sourceImageId: null, aiGeneratedImageId: null };
    const choice = { selectedPresets: [], selectedSizes: {}, customSizes: {}, generatedIconsCount: 1 };
    const processingOptions = createDefaultProcessingOptions();
    await addHistoryEntry(
      { exportId: userId, timestamp: 1, imageName: '', ...images, ...choice, processingOptions },
      userId,
    );
  }
  expect(await count('ada')).toEqual([1, 1, 2, 1]);
  request.mockImplementation(respond);
  await deleteAccount();
  expect(getSessionUserId()).toBeNull();
  expect(await count('ada')).toEqual([0, 0, 1, 0]);
  expect(await count('bob')).toEqual([1, 1, 1, 1]);
  const notes = [readNote('user:ada', 'paid-orders'), readNote('user:bob', 'paid-orders')];
  expect(await Promise.all(notes)).toEqual([null, '[]']);
});
