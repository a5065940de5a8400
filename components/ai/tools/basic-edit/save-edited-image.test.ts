import { afterEach, expect, test, vi } from 'vitest';
import { openHostedPage } from '@/client/testing/hosted-page';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { endTestHosts } from '@/desktop/main/testing/test-host';
import { NO_ADJUSTMENTS } from '@/lib/image-tools/adjustments';
import { PIXEL } from '@/lib/utils/image/testing/pixel';
import { LONG_TIMEOUT, openTestService } from '@/service/testing/test-service';
import { saveEditedImage } from './save-edited-image';

// Node can't draw images.
vi.mock(import('@/lib/utils/image/draw-in-frame'), async (load) => ({
  ...(await load()),
  drawInFrame: async () => ({ width: 1, height: 1, images: [new Blob(['small'])] }),
}));
vi.mock(import('@/lib/image-tools/strip-canvas'), async (load) => ({
  ...(await load()),
  writePng: async () => new Blob([PIXEL]),
}));

const service = await openTestService();
afterEach(async () => {
  await endTestHosts();
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
});

test('an edited image that is deleted during its upload is also deleted in the cloud', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  await openHostedPage(service);
  const path = '/api/upload';
  service.delay({ path, ms: 300 });
  const { id } = await saveEditedImage({ width: 1, height: 1, strips: [] }, NO_ADJUSTMENTS, true);
  await vi.waitFor(() => expect(service.requests({ path })).toHaveLength(1), LONG_TIMEOUT);
  await getDesktopBridge()?.materials.delete(id);
  const isDeleted = () => service.requests().some(({ method }) => method === 'DELETE');
  await expect.poll(isDeleted, LONG_TIMEOUT).toBe(true);
});
