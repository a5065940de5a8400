import { unzipSync } from 'fflate';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { type FakeHost, installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import type { ExportWorkerRequest } from '@/desktop/shared/export-worker';
import { getAllPresets } from '@/lib/generator/presets';
import { createDefaultProcessingOptions } from '@/lib/generator/processing-options';
import { DesktopExportWorkerPage } from './DesktopExportWorkerPage';

const IMAGE = {
  sourceImageDataUrl: `data:image/svg+xml,${encodeURIComponent(
    '<svg xmlns="http://www.w3.org/2000/svg" width="64" height="64"><rect width="64" height="64" fill="#0060c0"/></svg>',
  )}`,
  processingOptions: createDefaultProcessingOptions(),
};
const PACK: ExportWorkerRequest = {
  ...IMAGE,
  kind: 'icon-pack',
  presets: getAllPresets(),
  selectedPresets: ['web'],
  selectedSizes: { web: ['favicon-16x16.png'] },
  customSizes: {},
};

async function startWorker(): Promise<FakeHost> {
  const host = installFakeBridge({ 'exports.markReady': undefined });
  await render(<DesktopExportWorkerPage />);
  return host;
}

async function renderResult(host: FakeHost, request: ExportWorkerRequest) {
  const response = await host.request('exports.onRenderRequest', { request });
  if (!('result' in response)) throw new Error(response.error);
  return response.result;
}

test('listens for requests before it reports that it is ready, and stops when it is unmounted', async () => {
  const host = installFakeBridge();
  let listeners = 0;
  host.respond('exports.markReady', () => {
    listeners = host.listeners('exports.onRenderRequest');
  });
  const { unmount } = await render(<DesktopExportWorkerPage />);
  await expect.element(page.getByText('Glimbra export worker')).toBeVisible();
  expect(listeners).toBe(1);
  await unmount();
  expect(host.listeners('exports.onRenderRequest')).toBe(0);
});

test('does nothing without a host', async () => {
  await render(<DesktopExportWorkerPage />);
  await expect.element(page.getByText('Glimbra export worker')).toBeVisible();
});

test.each([
  ['preview', 40],
  ['png', 48],
  ['png', undefined],
] as const)('renders the requested kind and size: %s, %s', async (kind, size) => {
  const { data, mimeType, ...rest } = await renderResult(await startWorker(), { ...IMAGE, kind, size });
  expect([mimeType, rest]).toEqual(['image/png', {}]);
  const bitmap = await createImageBitmap(new Blob([new Uint8Array(data)]));
  expect(bitmap.width).toBe((size ?? 1024) * (kind === 'preview' ? devicePixelRatio : 1));
});

test('completes a partial style', async () => {
  const request = { ...IMAGE, kind: 'png', size: 16, processingOptions: JSON.parse('{"iconScale": 50}') } as const;
  expect((await renderResult(await startWorker(), request)).mimeType).toBe('image/png');
});

test('packs icons, and leaves out files that have no place in the project', async () => {
  const host = await startWorker();
  const { data, mimeType, filtering } = await renderResult(host, PACK);
  expect([mimeType, filtering]).toEqual(['application/zip', null]);
  expect(Object.keys(unzipSync(data))).toEqual(['favicon.ico', 'favicon-16x16.png']);

  const detection = { preset: 'web', projectRoot: true, allowedRootFolders: [], pathRewrites: {} } as const;
  const filtered = await renderResult(host, {
    ...PACK,
    filterContext: {
      outputDirectory: '/icons',
      detections: [{ ...detection, skippedRootFolders: ['favicon-16x16.png'] }],
    },
  });
  expect(filtered.filtering?.skippedFiles).toHaveLength(1);
});

test('reports what is wrong with a request', async () => {
  const host = await startWorker();
  const fail = async (request: object) => {
    // Programs outside the application may send anything.
    const response = await host.request('exports.onRenderRequest', { request: request as ExportWorkerRequest });
    return 'error' in response && response.error;
  };
  const incomplete = 'Icon pack export requires presets, selectedPresets, selectedSizes, and customSizes';
  expect(await fail({ ...IMAGE, kind: 'svg' })).toBe(incomplete);
  expect(await fail({ ...PACK, customSizes: undefined })).toBe(incomplete);
  expect(await fail({ ...PACK, sourceImageDataUrl: '/none.png' })).toBe('Failed to load image');
});
