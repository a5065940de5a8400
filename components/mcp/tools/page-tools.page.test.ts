import { expect, onTestFinished, test, vi } from 'vitest';
import { installFakeBridge } from '@/desktop/bridge/testing/fake-bridge.page';
import { sampleMaterial, sampleResponse, sampleStatus } from '@/desktop/bridge/testing/samples.page';
import type { DesktopModelStatus } from '@/desktop/shared/models';
import { useEditorStore } from '@/stores/editor';
import type { ToolArguments } from '../tool-results';
import { runPageTool } from './run-page-tool';

const call = (name: string, args: ToolArguments = {}) =>
  runPageTool({ id: 'mcp_1', name: `glimbra_${name}`, arguments: args }, new AbortController().signal);

async function drawStripes(width: number, height: number, ...colors: readonly string[]): Promise<string> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d');
  for (const [index, color] of colors.entries()) {
    if (context) context.fillStyle = color;
    const start = (index * width) / colors.length;
    context?.fillRect(start, 0, width / colors.length, height);
  }
  const bytes = new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer());
  return `data:image/png;base64,${btoa(String.fromCharCode(...bytes))}`;
}

/** Reads pixels of the middle row. `columns` are their x coordinates. */
async function readPixels({ content }: Awaited<ReturnType<typeof call>>, ...columns: readonly number[]) {
  const [image] = content;
  if (image?.type !== 'image') throw new Error('The answer has no image');
  const bitmap = await createImageBitmap(await (await fetch(`data:${image.mimeType};base64,${image.data}`)).blob());
  const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d');
  context?.drawImage(bitmap, 0, 0);
  const row = Math.floor(bitmap.height / 2);
  return columns.map((x) => [...(context?.getImageData(x, row, 1, 1).data ?? [])]);
}

const RED = [200, 10, 10, 255];
const NEAR_RED = [160, 10, 10, 255];
const BLUE = [10, 10, 200, 255];
const CLEAR = 0;

test.each<
  [string, ToolArguments, { size: [number, number]; columns: number[]; colors?: number[][]; alphas?: number[] }]
>([
  ['nothing is adjusted', { adjustments: {} }, { size: [90, 30], columns: [5, 45, 85], colors: [RED, NEAR_RED, BLUE] }],
  [
    'a crop ends at the edge of the image',
    { crop: { x: 0.9, y: 0, size: 1, unit: 'relative' } },
    { size: [9, 9], columns: [4], colors: [BLUE] },
  ],
  [
    'a low tolerance keeps similar colours',
    { eraserOperations: [{ type: 'wand', x: 1, y: 1, toleranceLevel: 'low', antiAlias: false }] },
    { size: [90, 30], columns: [5, 45, 85], alphas: [CLEAR, 255, 255] },
  ],
  [
    'a high tolerance also erases similar colours',
    { eraserOperations: [{ type: 'floodFill', x: 1, y: 1, toleranceLevel: 'high', antiAlias: false }] },
    { size: [90, 30], columns: [5, 45, 85], alphas: [CLEAR, CLEAR, 255] },
  ],
  [
    'a lasso along a straight line erases nothing',
    {
      eraserOperations: [
        {
          type: 'lasso',
          points: [
            { x: 0, y: 0 },
            { x: 90, y: 30 },
          ],
        },
      ],
    },
    { size: [90, 30], columns: [5, 45, 85], alphas: [255, 255, 255] },
  ],
])('edits an image: %s', async (_, args, { size: [width, height], columns, colors, alphas }) => {
  installFakeBridge({ 'app.getStatus': sampleStatus() });
  const sourceImageUrl = await drawStripes(90, 30, 'rgb(200 10 10)', 'rgb(160 10 10)', 'rgb(10 10 200)');
  const result = await call('image_edit_basic', { sourceImageUrl, ...args });
  expect(result.structuredContent).toMatchObject({ material: null, width, height });
  const pixels = await readPixels(result, ...columns);
  if (colors) expect(pixels).toEqual(colors);
  if (alphas) expect(pixels.map(([, , , alpha]) => alpha)).toEqual(alphas);
});

test('edits an SVG at the resolution that an icon needs', async () => {
  installFakeBridge({ 'app.getStatus': sampleStatus() });
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24"><path fill="red" d="M0 0h24v24H0z"/></svg>';
  const result = await call('image_edit_basic', { sourceImageUrl: `data:image/svg+xml,${encodeURIComponent(svg)}` });
  expect(result.structuredContent).toMatchObject({ width: 1024, height: 1024 });
  expect(await readPixels(result, 500)).toEqual([[255, 0, 0, 255]]);
});

test('traces the image with the default options', async () => {
  installFakeBridge({ 'app.getStatus': sampleStatus() });
  useEditorStore.getState().resetEditor();
  const sourceImageUrl = await drawStripes(16, 16, 'red', 'blue');
  const result = await call('vectorize_local', { sourceImageUrl, renderSize: 20.4 });
  expect(result.structuredContent).toMatchObject({
    svg: expect.stringContaining('<svg'),
    renderSize: 20,
    options: {
      colorPrecision: 6,
      pathPrecision: 6,
      maxIterations: 10,
      layerDifference: 16,
      filterSpeckle: 4,
      cornerThreshold: 60,
      lengthThreshold: 4,
      spliceThreshold: 45,
      mode: 'spline',
      hierarchical: 'stacked',
    },
  });
});

test.each<[string, ToolArguments, string[]]>([
  ['the visible layers, ordered by position', {}, ['a', 'c']],
  ['hidden layers that are named explicitly', { layerIds: ['b', 'a'] }, ['a', 'b']],
  ['layers in the requested order', { orderedLayerIds: ['c'] }, ['c', 'a']],
])('merges %s', async (_, args, layerIds) => {
  const imageUrl = await drawStripes(4, 4, 'red');
  const layers = [
    { id: 'c', displayOrder: 2, imageUrl },
    { id: 'b', displayOrder: 1, isDeleted: true, imageUrl },
    { id: 'a', displayOrder: 0, imageUrl },
  ];
  const host = installFakeBridge({ 'app.getStatus': sampleStatus() });
  host.respond('api.request', sampleResponse({ set: { id: 'set_1' }, layers }));
  const { structuredContent } = await call('ai_segment_render_composite', { setId: 'set_1', ...args });
  expect(structuredContent).toMatchObject({ set: { id: 'set_1' }, layerIds, width: 4, height: 4 });
});

test.each<[string, ToolArguments, object]>([
  ['the whole response', {}, { imageId: 'ai_1', imageUrl: '/api/static/image/ai_1' }],
  ['no image if the agent wants a file', { outputPath: '/tmp/icon.png' }, { imageId: 'ai_1' }],
])('saves merged layers, and returns %s', async (_, args, saved) => {
  const layers = [{ id: 'a', imageUrl: await drawStripes(4, 4, 'red') }];
  const host = installFakeBridge({
    'app.getStatus': sampleStatus(),
    'sync.updateRemoteMaterialMetadata': sampleMaterial(),
  });
  host.respond('api.request', ({ method }) =>
    sampleResponse(method === 'POST' ? { imageId: 'ai_1', imageUrl: '/api/static/image/ai_1' } : { layers }),
  );
  const { structuredContent } = await call('ai_segment_save_composite', { setId: 'set_1', ...args });
  expect(structuredContent?.saved).toEqual(saved);
});

test('reports an unknown tool and missing input', async () => {
  installFakeBridge({ 'app.getStatus': sampleStatus(), 'materials.list': [] });
  useEditorStore.getState().resetEditor();
  expect(await call('style_get_state ')).toMatchObject({ isError: true, structuredContent: { error: 'unknown_tool' } });
  expect(await call('resolve_current_source')).toMatchObject({
    isError: true,
    structuredContent: { error: 'no_image', message: 'No image is currently open in the editor.' },
  });
  await expect(call('image_edit_basic')).rejects.toThrow('No source image is selected.');
  const sourceImageUrl = `blob:${location.origin}/closed`;
  await expect(call('image_edit_basic', { sourceImageUrl })).rejects.toThrow('can’t be loaded from its URL');
  await expect(call('ai_segment_render_composite')).rejects.toThrow('setId is required');
});

test.each<[string, () => Promise<DesktopModelStatus>, string]>([
  ['there is no connection', () => Promise.reject(new Error('fetch failed')), 'there is no connection'],
  [
    'the download fails',
    () => Promise.reject(new Error('ENOSPC')),
    'can’t download the background removal model: ENOSPC',
  ],
  ['the download takes long', () => new Promise(() => {}), 'is downloading the background removal model (140 MB)'],
])('tells the agent why a background can’t be removed yet: %s', async (_, ensure, message) => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const missing: DesktopModelStatus = {
    modelId: 'snap',
    version: '0.1.0',
    state: 'missing',
    totalBytes: 140_279_407,
    cachedBytes: 0,
    files: [],
    error: null,
  };
  const host = installFakeBridge({ 'models.getStatus': missing, 'models.ensure': ensure });
  const failure = expect(call('image_edit_basic', { removeBackground: true })).rejects.toThrow(message);
  await vi.waitFor(() => expect(host.calls('models.ensure')).toHaveLength(1));
  await vi.advanceTimersByTimeAsync(15_000);
  await failure;
});
