// Uses the real inference engine with tiny networks: each output pixel is a weighted sum of the input channels.

import { env } from 'onnxruntime-web/jspi';
import engineUrl from 'onnxruntime-web/ort-wasm-simd-threaded.jspi.wasm?url';
import { afterEach, describe, expect, test, vi } from 'vitest';
import { paintArea, paintImage, readPixels } from '@/lib/testing/test-images';
import { writeDepthNetwork, writeMattingNetwork, writeRefinerNetwork } from '@/scripts/models/networks';
import { writeNetwork } from '@/scripts/models/onnx';
import type {
  BackgroundRemovalAssets,
  BackgroundRemovalModelFile,
  BackgroundRemovalProvider,
  BackgroundRemovalWorkerMessage,
  BackgroundRemovalWorkerRequest,
} from './messages';
import { assertModelSize } from './model';
import { runModelStage } from './model-stage';
import { getRefinerSize } from './pipeline';
import { decodeImagePixels } from './surfaces';

const workers = new Set<Worker>();
afterEach(() => {
  for (const worker of workers) worker.terminate();
  workers.clear();
  vi.unstubAllGlobals();
});

interface Outcome {
  readonly end: BackgroundRemovalWorkerMessage | undefined;
  readonly steps: readonly string[];
  readonly events: readonly string[];
}

async function process(
  blob: Blob,
  model: BackgroundRemovalAssets['model'],
  provider: BackgroundRemovalProvider = 'wasm',
): Promise<Outcome> {
  const worker = new Worker(new URL('./background-removal.worker.ts', import.meta.url), { type: 'module' });
  workers.add(worker);
  const messages: BackgroundRemovalWorkerMessage[] = [];
  await new Promise<void>((resolve, reject) => {
    worker.addEventListener('error', ({ message }) => reject(new Error(message)));
    worker.addEventListener('message', ({ data }: MessageEvent<BackgroundRemovalWorkerMessage>) => {
      messages.push(data);
      if (data.type === 'complete' || data.type === 'error') resolve();
    });
    const wasmUrl = new URL(engineUrl, location.href).href;
    const request: BackgroundRemovalWorkerRequest = { type: 'process', blob, provider, assets: { model, wasmUrl } };
    worker.postMessage(request);
  });
  return {
    end: messages.at(-1),
    steps: messages.flatMap((message) =>
      message.type === 'progress' && message.phase === 'processing' ? [`${message.progress} ${message.detail}`] : [],
    ),
    events: messages.flatMap((message) => (message.type === 'diagnostic' ? [message.diagnostic.event] : [])),
  };
}

async function serve(id: string, bytes: Uint8Array<ArrayBuffer>): Promise<BackgroundRemovalModelFile> {
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes));
  const sha256 = Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('');
  return { id, bytes: bytes.length, sha256, url: URL.createObjectURL(new Blob([bytes])) };
}

function writeSum(input: string, weights: readonly number[]): Uint8Array<ArrayBuffer> {
  const size = { height: 'height', width: 'width' };
  return writeNetwork({
    input: { name: input, channels: weights.length, ...size },
    output: { name: 'sum', channels: 1, ...size },
    constants: { weights: { shape: [1, weights.length, 1, 1], values: Float32Array.from(weights) } },
    layers: [{ operator: 'Conv', inputs: [input, 'weights'], output: 'sum' }],
  });
}

/** A model that keeps only what is red. */
const serveTinyModel = async () => ({
  depth: await serve('depth', writeSum('image', [1, 0, 0])),
  matting: await serve('matting', writeSum('rgbd_input', [0, 0, 0, 1])),
  refiner: await serve('refiner', writeSum('rgbd_alpha_input', [0, 0, 0, 0, 1])),
});

const toBlob = async (dataUrl: string) => (await fetch(dataUrl)).blob();

async function readResult({ end }: Outcome) {
  if (end?.type !== 'complete') throw new Error(JSON.stringify(end));
  expect(end.blob.type).toBe('image/png');
  return readPixels(end.blob);
}

test('multiplies the alpha of a large image by the mask, and reports its progress', async () => {
  const image = paintImage(2000, 1600, (context) => {
    context.fillStyle = '#00c8ff';
    context.fillRect(0, 0, 2000, 1600);
    context.fillStyle = '#ff6400';
    context.fillRect(500, 200, 1000, 1200);
    context.clearRect(900, 700, 200, 200);
  });
  const outcome = await process(await toBlob(image), await serveTinyModel());
  const result = await readResult(outcome);
  expect(result).toMatchObject({ width: 2000, height: 1600 });
  for (const y of [220, 499, 500, 501, 1000, 1380]) expect(result.at(600, y)).toEqual([255, 100, 0, 255]);
  for (const y of [20, 180, 800, 1420, 1599]) expect(result.at(1000, y)[3]).toBe(0);
  expect(outcome.steps).toEqual([
    '5 Depth estimation (wasm)',
    '10 depth model initialization (wasm)',
    '15 depth inference (wasm)',
    '35 depth complete (wasm)',
    '40 Foreground matting',
    '45 matting model initialization (wasm)',
    '50 matting inference (wasm)',
    '65 matting complete (wasm)',
    '70 Edge refinement',
    '75 refiner model initialization (wasm)',
    '80 refiner inference (wasm)',
    '95 refiner complete (wasm)',
    '100 Finalizing original-resolution PNG',
  ]);
  expect(outcome.events[0]).toBe('pipeline_started');
  expect(outcome.events.at(-1)).toBe('pipeline_completed');
});

test('an image without any depth becomes transparent', async () => {
  const result = await readResult(await process(await toBlob(paintArea('#f00', 4)), await serveTinyModel()));
  expect(result.at(2, 2)[3]).toBe(0);
});

test('the sample networks remove the background, but not its colour inside the subject', async () => {
  const face = paintImage(300, 400, (context) => {
    const circle = (color: string, radius: number) => {
      context.fillStyle = color;
      context.beginPath();
      context.arc(150, 200, radius, 0, 7);
      context.fill();
    };
    context.fillStyle = '#fff';
    context.fillRect(0, 0, 300, 400);
    circle('#f80', 100);
    circle('#fff', 40);
  });
  const model = {
    depth: await serve('depth', writeDepthNetwork()),
    matting: await serve('matting', writeMattingNetwork()),
    refiner: await serve('refiner', writeRefinerNetwork()),
  };
  const result = await readResult(await process(await toBlob(face), model));
  const alphas = [
    [5, 5],
    [150, 90],
    [150, 110],
    [150, 200],
    [290, 390],
  ].map(([x = 0, y = 0]) => result.at(x, y)[3]);
  expect(alphas).toEqual([0, 0, 255, 255, 0]);
});

describe('the background-removal worker', () => {
  const damage = async (change: (file: BackgroundRemovalModelFile) => Partial<BackgroundRemovalModelFile>) => {
    const model = await serveTinyModel();
    const outcome = await process(await toBlob(paintArea('#f00', 4)), {
      ...model,
      depth: { ...model.depth, ...change(model.depth) },
    });
    expect(outcome.events).not.toContain('session_initializing');
    return outcome.end;
  };

  test.each<[string, Parameters<typeof damage>[0], RegExp]>([
    ['without its file', () => ({ url: `${location.origin}/@fs/none` }), /^Failed to load depth model \(40[34]\)$/],
    ['that is too long', ({ bytes }) => ({ bytes: bytes - 1 }), /^depth model is larger than its manifest entry$/],
    [
      'that is too short',
      ({ bytes }) => ({ bytes: bytes + 1 }),
      /^depth model size mismatch: expected \d+, received \d+$/,
    ],
    ['with other content', ({ sha256 }) => ({ sha256: sha256.replace(/./, '-') }), /^depth model checksum mismatch$/],
    ['without a digest', () => ({ sha256: '' }), /^depth model checksum mismatch$/],
  ])('refuses a network %s', async (_, change, message) => {
    expect(await damage(change)).toEqual({ type: 'error', provider: 'wasm', message: expect.stringMatching(message) });
  });

  test('refuses to use a graphics card that is not there', async () => {
    const { end, events } = await process(await toBlob(paintArea('#f00', 4)), await serveTinyModel(), 'webgpu');
    const message = 'WebGPU is unavailable in the background removal worker';
    expect(end).toEqual({ type: 'error', provider: 'webgpu', message });
    expect(events).toEqual(['pipeline_failed']);
  });
});

test('a network is loaded again if the browser has cached an error page', async () => {
  const assets = { model: await serveTinyModel(), wasmUrl: new URL(engineUrl, location.href).href };
  const { fetch } = window;
  vi.stubGlobal('fetch', (url: string, init?: RequestInit) =>
    init?.cache === 'force-cache' ? Promise.resolve(new Response('', { status: 503 })) : fetch(url, init),
  );
  Object.assign(env.wasm, { numThreads: 1, wasmPaths: { wasm: assets.wasmUrl } });
  const run = { assets, provider: 'wasm', report: () => {}, log: () => {} } as const;
  const red = { name: 'image', values: Float32Array.of(1, 0, 0), width: 1, height: 1 };
  expect(await runModelStage(run, 'depth', red)).toMatchObject({ values: Float32Array.of(1) });
});

test('a photo whose metadata marks it as rotated is decoded upright', async () => {
  const photo = new OffscreenCanvas(40, 20);
  photo.getContext('2d');
  const file = await photo.convertToBlob({ type: 'image/jpeg' });
  // Sets orientation 6, in a block at the start of the file.
  const tag = [0x01, 0x12, 0, 3, 0, 0, 0, 1, 0, 6, 0, 0];
  const block = [
    0xff,
    0xe1,
    0,
    34,
    ...new TextEncoder().encode('Exif\0\0MM'),
    0,
    42,
    0,
    0,
    0,
    8,
    0,
    1,
    ...tag,
    0,
    0,
    0,
    0,
  ];
  const turned = new Blob([file.slice(0, 2), Uint8Array.from(block), file.slice(2)]);
  const { canvas } = await decodeImagePixels(turned);
  expect([canvas.width, canvas.height]).toEqual([20, 40]);
});

test.each([
  [1000, 500, 800, 400],
  [4000, 3, 800, 1],
  [640, 480, 640, 480],
  [3, 4000, 1, 800],
])('an image of %i x %i is refined at %i x %i', (width, height, refinedWidth, refinedHeight) => {
  expect(getRefinerSize({ width, height })).toEqual({ width: refinedWidth, height: refinedHeight });
});

test('a model may be up to 200 MB', () => {
  assertModelSize({ totalBytes: 200_000_000 });
  expect(() => assertModelSize({ totalBytes: 200_000_001 })).toThrow(
    'Background removal model exceeds the 200 MB product limit',
  );
});
