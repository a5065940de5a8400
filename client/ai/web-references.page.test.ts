// Reference images in pages without a host.
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { paintPicture } from '@/lib/testing/test-images';
import { useGeneratorStore } from '@/stores/generator';
import { useSessionStore } from '@/stores/session';
import { getUploadedImages } from '../page-db/materials-db';
import { clearPageDatabases } from '../page-db/testing/clear-page-databases';
import { replaceStoredReference, uploadReferenceFiles } from './add-references';
import { readReferenceImages } from './reference-images';

const PICTURE = paintPicture(12, 8, (context) => context.fillRect(0, 0, 6, 8));

beforeEach(async () => {
  vi.spyOn(console, 'log').mockReturnValue();
  await clearPageDatabases();
  useGeneratorStore.getState().resetAll();
  useSessionStore.getState().setInitialized(); // a guest
});
afterEach(() => vi.restoreAllMocks());

test('files are chosen in the browser, kept there, and travel with the job', async () => {
  const files = new DataTransfer();
  const blob = await (await fetch(PICTURE)).blob();
  for (const name of ['one.png', 'two.png']) files.items.add(new File([blob], name, { type: 'image/png' }));
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(function (this: HTMLInputElement) {
    expect([this.accept, this.multiple]).toEqual(['image/*', true]);
    this.files = files.files;
    this.dispatchEvent(new Event('change'));
  });
  await uploadReferenceFiles(1);
  const { selectedReferences } = useGeneratorStore.getState();
  expect(selectedReferences).toEqual([PICTURE]);
  expect(await getUploadedImages()).toMatchObject([{ filename: 'one.png', imageUrl: PICTURE }]);
  expect(await readReferenceImages(selectedReferences)).toEqual({
    referenceImages: [],
    referenceImageData: [{ data: PICTURE, mimeType: 'image/png' }],
  });
  replaceStoredReference({ id: 'up_1', url: '/api/static/image/up_1.png', displayName: 'one', formerUrl: PICTURE });
  expect(useGeneratorStore.getState().selectedReferences).toEqual(['/api/static/image/up_1.png']);
});
