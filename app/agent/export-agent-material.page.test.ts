import { unzipSync } from 'fflate';
import { expect, test } from 'vitest';
import { installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { DEFAULT_AGENT_PREVIEW_STATE } from '@/lib/agent/preview-state';
import { exportAgentMaterial } from './export-agent-material';

const imageUrl = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="64" height="64"><circle cx="32" cy="32" r="20"/></svg>')}`;
const image = { id: 'i', aiImageId: 'image1', gridPosition: 0, imageUrl };
const run = (platform: string, format?: string) =>
  exportAgentMaterial(image, platform, format, DEFAULT_AGENT_PREVIEW_STATE);

test("saves the platform's whole pack, whatever the requested format", async () => {
  const host = installFakeBridge({ 'files.saveBinary': { canceled: false, path: '/icons.zip', bytesWritten: 1 } });
  const result = await run('web', 'ico');
  const [request] = host.calls('files.saveBinary')[0] ?? [];
  expect(request).toMatchObject({ suggestedName: 'glimbra-web.zip', filters: [{ name: 'ZIP', extensions: ['zip'] }] });
  const bytes = new Uint8Array(request?.data ?? []);
  const names = Object.keys(unzipSync(bytes));
  expect(names.some((name) => name.endsWith('.ico'))).toBe(true);
  expect(names.some((name) => name.endsWith('.png'))).toBe(true);
  expect(result).toEqual({
    status: 'downloaded',
    downloaded: true,
    fileName: 'glimbra-web.zip',
    bytes: bytes.length,
    platform: 'web',
    imageId: 'image1',
  });
  host.respond('files.saveBinary', { canceled: true, path: null, bytesWritten: 0 });
  expect(await run('web')).toMatchObject({ status: 'cancelled', downloaded: false, bytes: bytes.length });
});

test('warns the agent when the icons look empty', async () => {
  installFakeBridge({ 'files.saveBinary': { canceled: false, path: '/icons.zip', bytesWritten: 1 } });
  const state = { ...DEFAULT_AGENT_PREVIEW_STATE, opacity: 0 };
  expect(await exportAgentMaterial(image, 'ios', undefined, state)).toMatchObject({
    message: expect.stringContaining('white on white'),
  });
});

test.each([
  ['toaster', undefined, 'Unsupported export platform'],
  ['web', 'svg', 'Platform packs support PNG, ICO and ICNS. Use vectorize_image for SVG artwork.'],
  ['web', 'icns', 'The web preset does not include ICNS files'],
])('refuses an unsupported platform or format: platform %s, format %s', async (platform, format, message) => {
  installFakeBridge();
  await expect(run(platform, format)).rejects.toThrow(message);
});
