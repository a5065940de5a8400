import { expect, test } from 'vitest';
import { render, renderHook } from 'vitest-browser-react';
import { reportIfStorageFull } from '@/client/page-db/storage-errors';
import { installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { TestLanguage } from '@/i18n/testing/TestLanguage';
import { useToast } from '@/stores/toast';
import { FullStorageNotice } from './FullStorageNotice';
import { RefusedImagesNotice } from './RefusedImagesNotice';

test('the notice names the files that the host has refused', async () => {
  const host = installFakeBridge();
  const { result } = await renderHook(() => useToast());
  await render(<RefusedImagesNotice />, { wrapper: TestLanguage });
  host.send('materials.onRefused', [{ fileName: 'notes.png', reason: 'unknown' }]);
  await expect.poll(() => result.current.toasts).toMatchObject([{ title: 'These files were not imported' }]);
});

test('the user is told only once that the storage is full', async () => {
  const { result } = await renderHook(() => useToast());
  await render(<FullStorageNotice />, { wrapper: TestLanguage });
  reportIfStorageFull(new Error('No network'));
  reportIfStorageFull(new DOMException('No room', 'QuotaExceededError'));
  await expect.poll(() => result.current.toasts[0]?.title).toBe('This browser’s storage is full');
  const [first] = result.current.toasts;
  reportIfStorageFull(new DOMException('No room', 'QuotaExceededError'));
  expect(result.current.toasts[0]?.id).toBe(first?.id);
});
