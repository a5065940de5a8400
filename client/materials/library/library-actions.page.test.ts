import { expect, test, vi } from 'vitest';
import { importFileInPage } from '@/client/materials/import-in-page';
import { getUploadedImages } from '@/client/page-db/materials-db';
import { clearPageDatabases } from '@/client/page-db/testing/clear-page-databases';
import { installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleMaterial, sampleResponse, sampleStatus } from '@/desktop/bridge/testing/samples.page';
import { paintImage } from '@/lib/testing/test-images';
import { useSessionStore } from '@/stores/session';
import { sampleSession } from '@/stores/testing/test-session';
import { desktopCloudSyncManager } from '../../sync/cloud-sync-manager';
import { renameLibraryMaterial } from './library-actions';

vi.spyOn(desktopCloudSyncManager, 'startFullSync').mockResolvedValue();

test('renames an image where it is stored: on this device, even if it was copied there just now, or in the cloud', async () => {
  const host = installFakeBridge({
    'app.getStatus': sampleStatus({ userId: 'ada' }),
    'materials.rename': sampleMaterial(),
    'sync.getMaterialByRemoteId': (id) => (id === 'cloud_1' ? sampleMaterial() : null),
    'api.request': sampleResponse({}),
  });
  for (const id of ['mat_1', 'cloud_1', 'cloud_2']) await renameLibraryMaterial(id, 'ai', 'Kite');
  expect(host.calls('materials.rename')).toEqual([
    ['mat_1', 'Kite'],
    ['mat_1', 'Kite'],
  ]);
  expect(host.calls('api.request')).toMatchObject([[{ url: '/api/materials/rename', method: 'POST' }]]);

  vi.spyOn(console, 'error').mockReturnValue();
  host.respond('api.request', sampleResponse({ error: 'Too long' }, 400));
  await expect(renameLibraryMaterial('cloud_2', 'ai', 'Kite')).rejects.toThrow('Too long');
});

test("without a host, a signed-in user can't rename a guest's image", async () => {
  await clearPageDatabases();
  vi.spyOn(console, 'log').mockReturnValue();
  useSessionStore.getState().reset();
  useSessionStore.getState().setInitialized();
  const image = await (await fetch(paintImage(4, 4, () => {}))).blob();
  const { id } = await importFileInPage(new File([image], 'rocket.png', { type: 'image/png' }));
  useSessionStore.getState().setSession(sampleSession('ada'));
  vi.spyOn(console, 'error').mockReturnValue();
  await expect(renameLibraryMaterial(id, 'uploaded', 'Kite')).rejects.toThrow('Failed to rename');
  expect(await getUploadedImages(10, 'ada')).toMatchObject([{ displayName: 'rocket' }]);
});
