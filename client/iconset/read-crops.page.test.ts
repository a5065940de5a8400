import { afterEach, expect, test, vi } from 'vitest';
import { applyIconSetEdits, type IconSetCropSheet, type UnreadableIcon } from '@/lib/icon-set/crops';
import type { IconSetSpec } from '@/lib/icon-set/icon-set-spec';
import { writeGif } from '@/lib/icon-set/testing/write-gif';
import { paintImage, readPixels } from '@/lib/testing/test-images';
import { readIconSetCrops } from './read-crops';
import { createIconSetWorkspaceMemory } from './workspace-memory';

const { signal } = new AbortController();

/** Paints a square into the middle of each cell: red, then green, then blue, and so on. */
function paintSheet(columns: number, width = 60 * columns, height = width): string {
  return paintImage(width, height, (context) => {
    context.fillStyle = 'white';
    context.fillRect(0, 0, width, height);
    context.scale(width / columns, height / columns);
    for (let cell = 0; cell < columns ** 2; cell++) {
      context.fillStyle = ['red', 'lime', 'blue'][cell % 3] ?? '';
      context.fillRect((cell % columns) + 0.25, Math.floor(cell / columns) + 0.25, 0.5, 0.5);
    }
  });
}

function sheet(id: string, url: string, icons: string[], more: Partial<IconSetSpec> = {}): IconSetCropSheet {
  const iconSet: IconSetSpec = { version: 1, name: 'Test', icons, appearance: 'color', ...more };
  return { id, url, generationMeta: { iconSet } };
}

const read = (...sheets: IconSetCropSheet[]) => readIconSetCrops(sheets, signal);

async function inspect(image: Blob) {
  const { width, at } = await readPixels(image);
  return { width, corner: at(0, 0)[3], middle: at(width >> 1, width >> 1) };
}

afterEach(() => vi.restoreAllMocks());

test('cuts a grid into its icons, without the white background', async () => {
  const crops = await read(sheet('a', paintSheet(3), ['Home', 'Find', 'User', 'Mail', 'Plus']));
  expect(crops.map(({ fileName }) => fileName)).toEqual([
    'icon-01-home',
    'icon-02-find',
    'icon-03-user',
    'icon-04-mail',
    'icon-05-plus',
  ]);
  const images = await Promise.all(crops.map(({ png }) => inspect(png)));
  const [red, green, blue] = [
    [255, 0, 0, 255],
    [0, 255, 0, 255],
    [0, 0, 255, 255],
  ];
  expect(images).toEqual([red, green, blue, red, green].map((middle) => ({ width: 60, corner: 0, middle })));
});

test.each([
  [1000, 1049, 1, 1000],
  [1000, 1052, 1, 1000],
  [1052, 1000, 1, 'square'],
  [1000, 1060, 1, 'square'],
  [8193, 8193, 1, 'square'],
  [2048, 2048, 1, 1024],
  [1024, 1024, 9, 341],
  [60, 60, 16, 'too small'],
])('cuts a sheet of %i × %i pixels with %i icons, or refuses it: %s', async (width, height, count, result) => {
  const icons = Array.from({ length: count }, (_, index) => `Icon ${index}`);
  const crops = read(sheet('a', paintSheet(1, width, height), icons));
  if (typeof result === 'string') await expect(crops).rejects.toThrow(result);
  else expect((await crops)[0]?.size).toBe(result);
});

const svg = '<svg viewBox="0 0 8 8" onload="x()"><rect x="2" y="2" width="4" height="4" fill="#00f"/></svg>';
const vector = sheet('v', `data:image/svg+xml,${encodeURIComponent(svg)}`, ['Plan'], { outputFormat: 'svg' });

test('keeps vector and animated icons as they are', async () => {
  const gif = writeGif(32, [
    { width: 32, height: 32, color: 'white' },
    { left: 8, top: 8, width: 16, height: 16, color: 'red' },
  ]);
  const animation = { icons: ['Spin'], prompt: 'turns', frameCount: 2, frameDurationMs: 100 };
  const [drawn, moving] = await read(vector, sheet('g', URL.createObjectURL(gif), ['Spin'], { animation }));
  expect(drawn).toMatchObject({ fileName: 'icon-01-plan', size: 1024, nativeSvg: true });
  expect(drawn?.svg).not.toContain('onload');
  expect(drawn && (await inspect(drawn.png))).toEqual({ width: 1024, corner: 0, middle: [0, 0, 255, 255] });
  expect(moving).toMatchObject({ fileName: 'icon-02-spin', size: 32, png: moving?.animation?.frames[0]?.png });
  expect(moving?.animation?.preview.type).toBe('image/apng');
});

test('puts regenerated icons into their cells, and applies edits', async () => {
  const batch = (offset: number) => ({ id: 'set', offset, total: 20 });
  const edits = { 0: { name: 'House' }, 1: { deleted: true } };
  const sheets = [
    sheet('base', paintSheet(2), ['Home', 'Find', 'User'], { batch: batch(16), edits }),
    {
      ...vector,
      generationMeta: {
        iconSet: { ...vector.generationMeta.iconSet, batch: batch(18), replacement: { sourceId: 'base', index: 2 } },
      },
    },
    sheet('lost', 'data:,', ['Lost'], { batch: batch(3), replacement: { sourceId: 'gone', index: 2 } }),
  ];
  const crops = applyIconSetEdits(await read(...sheets), sheets);
  expect(crops.map(({ index, fileName, size, nativeSvg }) => [index, fileName, size, nativeSvg])).toEqual([
    [16, 'icon-17-house', 60, undefined],
    [18, 'icon-19-user', 1024, true],
  ]);
});

test('an unreadable sheet hides no others, and its icons reappear once they are regenerated', async () => {
  const batch = (offset: number) => ({ id: 'set', offset, total: 4 });
  const base = sheet('base', paintSheet(2), ['Home', 'Find'], { batch: batch(0) });
  const wide = sheet('wide', paintSheet(1, 90, 60), ['User', 'Mail'], { batch: batch(2) });
  const again = sheet('again', paintSheet(1), ['Mail'], {
    batch: batch(3),
    replacement: { sourceId: 'wide', index: 1 },
  });
  const unreadable: UnreadableIcon[] = [];
  const names = async (...sheets: IconSetCropSheet[]) => {
    unreadable.length = 0;
    const crops = await readIconSetCrops(sheets, signal, { onUnreadable: (icons) => unreadable.push(...icons) });
    return crops.map(({ fileName }) => fileName);
  };
  expect(await names(base, wide)).toEqual(['icon-01-home', 'icon-02-find']);
  expect(unreadable).toMatchObject([
    { index: 2, name: 'User', sourceId: 'wide', sourceIndex: 0, canReload: false, isWholeSheet: true },
    { index: 3, name: 'Mail', hasOlderImage: false },
  ]);
  expect(await names(base, wide, again)).toEqual(['icon-01-home', 'icon-02-find', 'icon-04-mail']);
  expect(unreadable).toMatchObject([{ name: 'User', isWholeSheet: false }]);
  expect(await names(base, { ...wide, url: '/nowhere' })).toHaveLength(2);
  expect(unreadable).toMatchObject([{ canReload: true }, { canReload: true }]);
});

test('loads a sheet once per view, but tries again after a failure', async () => {
  const request = vi.spyOn(window, 'fetch');
  const memory = createIconSetWorkspaceMemory();
  const url = URL.createObjectURL(await (await fetch(paintSheet(1))).blob());
  request.mockClear();
  request.mockResolvedValueOnce(new Response('', { status: 503 }));
  const load = (name: string) => readIconSetCrops([sheet('a', url, ['Home'], { name })], signal, { memory });
  await expect(load('One')).rejects.toThrow('HTTP 503');
  const [first] = await load('One');
  const [second] = await load('Another name');
  expect(second?.png).toBe(first?.png);
  expect(request).toHaveBeenCalledTimes(2);
});

test('rejects with the reason of its signal', async () => {
  const reason = new Error('Another set was chosen');
  await expect(readIconSetCrops([sheet('a', paintSheet(1), ['Home'])], AbortSignal.abort(reason))).rejects.toBe(reason);
});
