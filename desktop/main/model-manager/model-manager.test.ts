import { createHash } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import type { DesktopModelProgress } from '@/desktop/shared/models';
import type { OnDeviceModelManifest } from '@/lib/background-removal/model';
import { DesktopModelManager } from './model-manager';

const CONTENTS = { first: 'a'.repeat(90_000), second: 'bb', third: 'ccc' };
const sha256 = (text: string) => createHash('sha256').update(text).digest('hex');
const files = Object.entries(CONTENTS).map(([id, text]) => ({
  id,
  name: `${id} 1.onnx`,
  objectKey: `tiny/1/${id}.onnx`,
  bytes: text.length,
  sha256: sha256(text),
}));
const manifest: OnDeviceModelManifest = {
  id: 'tiny',
  version: '1.0',
  displayName: 'Tiny',
  totalBytes: 90_005,
  license: { spdx: 'MIT', source: '', notice: '' },
  files,
  inference: { depthSize: 1, mattingSize: 1, refinerMaxSize: 1 },
};

/** What the server does instead of sending the file, by path. */
const faults = new Map<string, RequestListener>();
let requestedPaths: string[] = [];
const server = createServer((request, response) => {
  const path = request.url ?? '';
  requestedPaths.push(path);
  const fault = faults.get(path);
  if (fault) return fault(request, response);
  const text = new Map(files.map(({ id, objectKey }) => [`/files/${objectKey}`, id])).get(path);
  response.end(CONTENTS[text as keyof typeof CONTENTS]);
});

let folder = '';
let manager: DesktopModelManager;
let progress: DesktopModelProgress[];
let events: string[];

/** Opens a new manager, as the host does when it starts. */
function openManager(options: Partial<ConstructorParameters<typeof DesktopModelManager>[0]> = {}): DesktopModelManager {
  const { port } = server.address() as AddressInfo;
  const opened = new DesktopModelManager({
    cacheRoot: folder,
    baseUrl: `http://127.0.0.1:${port}/files`,
    manifest,
    stallTimeoutMs: 2000,
    ...options,
  });
  opened.on('progress', (event) => progress.push(event));
  opened.on('diagnostic', ({ event }) => events.push(event));
  return opened;
}

const pathOf = (id: string) => join(folder, 'tiny/1.0', `${id} 1.onnx`);
const writeTestFile = (path: string, text: string) => {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, text);
};

beforeAll(() => new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve)));
afterAll(() => server.close());
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'glimbra-models-'));
  progress = [];
  events = [];
  requestedPaths = [];
  faults.clear();
  manager = openManager();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true, force: true });
});

test('downloads once for concurrent calls, and uses the cache afterwards', async () => {
  expect(await manager.getStatus('tiny')).toMatchObject({ state: 'missing', cachedBytes: 0, error: null });
  const [status, same] = await Promise.all([manager.ensure('tiny'), manager.ensure('tiny')]);
  expect(same).toEqual(status);
  expect(status).toMatchObject({
    modelId: 'tiny',
    version: '1.0',
    state: 'ready',
    totalBytes: 90_005,
    cachedBytes: 90_005,
  });
  expect(status.files[0]).toEqual({
    id: 'first',
    fileName: 'first 1.onnx',
    bytes: 90_000,
    cachedBytes: 90_000,
    ready: true,
    url: 'glimbra-local://model/tiny/1.0/first%201.onnx',
  });
  expect(requestedPaths).toEqual(files.map(({ objectKey }) => `/files/${objectKey}`));
  expect(readFileSync(pathOf('first'), 'utf8')).toBe(CONTENTS.first);
  const amounts = progress.map(({ downloadedBytes }) => downloadedBytes);
  expect(amounts).toEqual([...amounts].sort((a, b) => a - b));
  expect(progress.at(-1)).toEqual({
    modelId: 'tiny',
    version: '1.0',
    fileId: 'third',
    fileName: 'third 1.onnx',
    downloadedBytes: 90_005,
    totalBytes: 90_005,
    fileDownloadedBytes: 3,
    fileBytes: 3,
  });

  progress = [];
  events = [];
  await openManager().ensure('tiny');
  expect(requestedPaths).toHaveLength(3);
  expect(progress.map(({ fileDownloadedBytes, fileBytes }) => fileDownloadedBytes === fileBytes)).toEqual([
    true,
    true,
    true,
  ]);
  expect(events).toEqual(['ensure_started', 'cache_hit', 'cache_hit', 'cache_hit', 'ensure_completed']);
});

describe('a download', () => {
  const SECOND = '/files/tiny/1/second.onnx';

  test.each<[string, RequestListener, string]>([
    ['is refused', (_, response) => response.writeHead(503).end('no'), 'Failed to download second 1.onnx: HTTP 503'],
    ['announces a different length', (_, response) => response.end('b'), 'second 1.onnx content-length mismatch'],
    [
      'is too long',
      (_, response) => response.writeHead(200).write('bb', () => response.end('b')),
      'second 1.onnx exceeds its manifest size',
    ],
    [
      'is too short',
      (_, response) => response.writeHead(200).write('b', () => response.end()),
      'second 1.onnx size mismatch',
    ],
    ['has different content', (_, response) => response.end('xx'), 'second 1.onnx checksum mismatch'],
    ['is cut off', (_, response) => response.writeHead(200).write('b', () => response.destroy()), 'terminated'],
    ['stalls', (_, response) => response.writeHead(200).write('b'), 'fetch failed'],
    ['gets no response', () => {}, 'fetch failed'],
  ])('that %s fails, leaves no partial file, and later continues with the missing files', async (_, fault, message) => {
    writeTestFile(join(folder, 'tiny/0.9/old.onnx'), 'old');
    faults.set(SECOND, fault);
    await expect(manager.ensure('tiny')).rejects.toThrow(message);
    expect(readdirSync(join(folder, 'tiny/1.0'))).toEqual(['first 1.onnx']);
    expect(existsSync(join(folder, 'tiny/0.9'))).toBe(true);
    expect(events.at(-1)).toBe('ensure_failed');
    expect(await manager.getStatus('tiny')).toMatchObject({ state: 'partial', cachedBytes: 90_000, error: message });

    faults.clear();
    requestedPaths = [];
    expect(await manager.ensure('tiny')).toMatchObject({ state: 'ready', error: null });
    expect(requestedPaths).toEqual([SECOND, '/files/tiny/1/third.onnx']);
    expect(readdirSync(join(folder, 'tiny'))).toEqual(['1.0']);
  });

  test('may be compressed, so that its Content-Length differs from the size of the file', async () => {
    const compressed = gzipSync(CONTENTS.second);
    faults.set(SECOND, (_, response) => response.setHeader('Content-Encoding', 'gzip').end(compressed));
    expect(await manager.ensure('tiny')).toMatchObject({ state: 'ready' });
  });

  test('waits for a slow disk', async () => {
    const file = await open(join(folder, 'any'), 'w');
    const prototype: FileHandle = Object.getPrototypeOf(file);
    await file.close();
    const { write } = prototype;
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    vi.spyOn(prototype, 'write').mockImplementation(function (this: FileHandle, ...args: Parameters<typeof write>) {
      vi.advanceTimersByTime(60_000);
      return write.apply(this, args);
    });
    expect(await manager.ensure('tiny')).toMatchObject({ state: 'ready' });
  });

  test('reports its status, prevents a removal, and deletes partial files of an earlier run', async () => {
    writeTestFile(join(folder, 'tiny/1.0/first 1.onnx.0.part'), 'a');
    let respond = () => {};
    const requested = new Promise<void>((resolve) => {
      faults.set(SECOND, (_, response) => {
        respond = () => response.end('bb');
        resolve();
      });
    });
    const download = manager.ensure('tiny');
    await requested;
    expect(await manager.getStatus('tiny')).toMatchObject({ state: 'downloading', cachedBytes: 90_000 });
    await expect(manager.remove('tiny')).rejects.toThrow('Cannot remove a model while it is downloading');
    respond();
    await download;
    expect(readdirSync(join(folder, 'tiny/1.0')).sort()).toEqual(['first 1.onnx', 'second 1.onnx', 'third 1.onnx']);
  });
});

test('a file whose content has changed is downloaded again, even if its size is the same', async () => {
  await manager.ensure('tiny');
  requestedPaths = [];
  writeFileSync(pathOf('third'), 'xxx');
  utimesSync(pathOf('third'), 1, 1);
  expect(await manager.getStatus('tiny')).toMatchObject({ state: 'partial' });
  await manager.ensure('tiny');
  expect(requestedPaths).toEqual(['/files/tiny/1/third.onnx']);
  expect(readFileSync(pathOf('third'), 'utf8')).toBe('ccc');
});

test('a file without a checksum in the manifest is never used', async () => {
  const [first, ...others] = files;
  if (!first) return;
  const careless = openManager({ manifest: { ...manifest, files: [{ ...first, sha256: '' }, ...others] } });
  await expect(careless.ensure('tiny')).rejects.toThrow('first 1.onnx checksum mismatch');
  expect(await careless.resolveCachedFile('tiny', '1.0', 'first 1.onnx')).toBeNull();
});

test('serves complete files of the current version, until they are removed', async () => {
  await manager.ensure('tiny');
  const find = (...place: [string, string, string]) => manager.resolveCachedFile(...place);
  expect(await find('tiny', '1.0', 'first 1.onnx')).toBe(pathOf('first'));
  expect(await find('tiny', '0.9', 'first 1.onnx')).toBeNull();
  expect(await find('other', '1.0', 'first 1.onnx')).toBeNull();
  expect(await find('tiny', '1.0', '../1.0/first 1.onnx')).toBeNull();
  writeFileSync(pathOf('second'), 'b');
  expect(await find('tiny', '1.0', 'second 1.onnx')).toBeNull();

  expect(await manager.remove('tiny')).toMatchObject({ state: 'missing', cachedBytes: 0, error: null });
  expect(existsSync(join(folder, 'tiny'))).toBe(false);
  await expect(manager.remove('tiny')).resolves.toMatchObject({ state: 'missing' });
  for (const call of [manager.getStatus('other'), manager.ensure('other'), manager.remove('other')]) {
    await expect(call).rejects.toThrow('Unknown model: other');
  }
});
