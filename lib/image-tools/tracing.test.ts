import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import sharp from 'sharp';
import { beforeAll, expect, test, vi } from 'vitest';
import { initSync, to_svg } from 'vtracer-wasm';
import type { PixelImage } from '@/lib/generator/raster/recipes';
import { traceImage, type VectorizeOptions } from './tracing';

beforeAll(() => {
  initSync({ module: readFileSync(createRequire(import.meta.url).resolve('vtracer-wasm/vtracer.wasm')) });
});

const SIZE = 256;

async function draw(svg: string, size = SIZE): Promise<PixelImage> {
  const document = `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 256 256">${svg}</svg>`;
  return readPixels(Buffer.from(document));
}

async function readPixels(file: Buffer): Promise<PixelImage> {
  const { data, info } = await sharp(file).ensureAlpha().raw().toBuffer({ resolveWithObject: true });
  return { data: new Uint8ClampedArray(data), width: info.width, height: info.height };
}

const trace = (image: PixelImage, options?: VectorizeOptions) => traceImage(to_svg, image, options ?? {}).svg;
const listPaths = (svg: string) => [...svg.matchAll(/ d="([^"]*)"/g)].map(([, path = '']) => path);

const BLOCK = 16;

/** The mean difference, in levels, of the 16-pixel square that differs most on grey. It also reveals small holes. */
function compare(a: PixelImage, b: PixelImage): number {
  const onGrey = ({ data }: PixelImage, index: number) => {
    const alpha = (data[index | 3] ?? 0) / 255;
    return (data[index] ?? 0) * alpha + 128 * (1 - alpha);
  };
  const sums = new Map<number, number>();
  for (let index = 0; index < a.data.length; index++) {
    if (index % 4 === 3) continue;
    const [x, y] = [Math.floor(index / 4) % SIZE, Math.floor(index / 4 / SIZE)];
    const block = Math.floor(y / BLOCK) * SIZE + Math.floor(x / BLOCK);
    sums.set(block, (sums.get(block) ?? 0) + Math.abs(onGrey(a, index) - onGrey(b, index)));
  }
  return Math.max(...sums.values()) / (3 * BLOCK ** 2);
}

const square = '<rect x="64" y="64" width="128" height="128" fill="#dc1e28"/>';
const ring = '<circle cx="128" cy="128" r="80" fill="none" stroke="#1428dc" stroke-width="40"/>';
const ground = '<rect width="256" height="256" fill="#ffd34d"/>';
const svgs = {
  'a square on a transparent background': square,
  'a ring': ring,
  'an opaque image': `${ground}${square}`,
  'an image with a small transparent hole':
    '<path fill-rule="evenodd" fill="#229954" d="M0 0h256v256H0zM118 118v20h20v-20z"/>',
  'an image with round corners': `<clipPath id="c"><rect width="256" height="256" rx="56"/></clipPath><g clip-path="url(#c)">${ground}${ring}</g>`,
  'a soft shadow': `<filter id="f" x="-50%" y="-50%" width="200%" height="200%"><feGaussianBlur stdDeviation="6"/></filter><rect x="64" y="76" width="128" height="128" opacity=".3" filter="url(#f)"/>${square}`,
  'black shapes': `<circle cx="90" cy="90" r="50"/><circle cx="180" cy="180" r="30"/>`,
  'all primary colours': ['#f00', '#0f0', '#00f', '#ff0', '#f0f', '#0ff', '#000', '#fff']
    .map((fill, index) => `<rect x="${8 + 30 * index}" y="40" width="30" height="160" fill="${fill}"/>`)
    .join(''),
};
const cases = Object.entries(svgs).flatMap(([name, svg]) =>
  (['stacked', 'cutout'] as const).map((hierarchical) => ({ name, svg, hierarchical })),
);

test.each(cases)('tracing with $hierarchical shapes preserves the look of $name', async ({ svg, hierarchical }) => {
  const image = await draw(svg);
  const drawn = await readPixels(Buffer.from(trace(image, { hierarchical })));
  expect([drawn.width, drawn.height]).toEqual([SIZE, SIZE]);
  expect(compare(image, drawn)).toBeLessThan(30);
});

/** The mean difference, in levels of a channel. */
function compareColors(a: PixelImage, b: PixelImage): number {
  const sum = a.data.reduce((total, value, index) => total + Math.abs(value - (b.data[index] ?? 0)), 0);
  return sum / (3 * a.width * a.height);
}

const slope = (from: string, to: string) =>
  `<linearGradient id="s" x2="1" y2="1"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient><rect width="256" height="256" fill="url(#s)"/>`;
const glow = '<radialGradient id="r"><stop stop-color="#7df"/><stop offset="1" stop-color="#124"/></radialGradient>';
/** As rich in colours and details as a photo. */
const photo =
  '<filter id="n" x="0" y="0" width="1" height="1"><feTurbulence type="fractalNoise" baseFrequency=".012" numOctaves="4" seed="3"/><feColorMatrix values="2 0 0 0 -.5 0 2 0 0 -.5 0 0 2 0 -.5 0 0 0 0 1"/></filter><rect width="256" height="256" filter="url(#n)"/>';

test.each([
  ['a gradient', slope('#ff9500', '#dc143c'), 3],
  ['a grey gradient', slope('#111', '#ddd'), 4],
  [
    'an icon with gradients',
    `${slope('#ff9500', '#dc143c')}${glow}<circle cx="128" cy="128" r="80" fill="url(#r)"/>`,
    4,
  ],
  ['a photo', photo, 6],
  ['a flat icon', `${ground}${ring}${square}`, 1.5],
  [
    'a flat icon in two dark colours',
    '<rect width="256" height="256" fill="#202020"/><path d="M64 64h128v128H64z" fill="#303030"/>',
    1,
  ],
])('tracing preserves the colours of %s with any number of layers', async (_, svg, max) => {
  const image = await draw(svg);
  for (const layerDifference of [16, 4, 0]) {
    const drawn = await readPixels(Buffer.from(trace(image, { layerDifference })));
    expect(compareColors(image, drawn), `${layerDifference}`).toBeLessThan(max);
  }
});

const specks = Array.from(
  { length: 256 },
  (_, index) => `<circle cx="${8 + 16 * (index % 16)}" cy="${8 + 16 * Math.floor(index / 16)}" r="2" fill="#276"/>`,
).join('');

test.each([
  ['keeps a disc round', '<circle cx="128" cy="128" r="120" fill="#c22"/>'],
  ['keeps a bar straight', '<rect x="40" y="20" width="18" height="216" rx="9" fill="#c22"/>'],
  ['keeps the surroundings of specks transparent', `${specks}<circle cx="128" cy="128" r="40" fill="#276"/>`],
])('%s, however finely curves are divided', async (_, svg) => {
  const image = await draw(svg);
  for (const lengthThreshold of [0.5, 1, 4, 10]) {
    const drawn = await readPixels(Buffer.from(trace(image, { hierarchical: 'cutout', lengthThreshold })));
    expect(compare(image, drawn), `${lengthThreshold}`).toBeLessThan(8);
  }
});

test('sets a viewBox, so that the SVG scales with its display size', async () => {
  for (const svg of [trace(await draw(square)), trace(await draw(ground)), trace(await draw(''))]) {
    expect(svg.match(/viewBox="[^"]*"/g)).toEqual(['viewBox="0 0 256 256"']);
  }
});

test('traces a square with four corners, and a ring with its hole', async () => {
  const [corners = ''] = listPaths(trace(await draw(square), { mode: 'polygon' }));
  expect(corners.match(/[ML]/g)).toHaveLength(4);
  const rings = listPaths(trace(await draw(ring)));
  expect(rings.map((path) => path.match(/M/g)?.length)).toEqual([2]);
});

test('treats a transparent background as white when tracing in black and white', async () => {
  const svg = trace(await draw(svgs['black shapes']), { binary: true });
  expect(listPaths(svg)).toHaveLength(2);
  expect(new Set(svg.match(/fill="[^"]*"/g))).toEqual(new Set(['fill="#000000"']));
});

test('returns no paths for an empty image, and the original size of a single pixel', () => {
  const empty = { data: new Uint8ClampedArray(4 * 6), width: 3, height: 2 };
  expect(trace(empty)).toContain('width="3" height="2"');
  expect(listPaths(trace(empty))).toEqual([]);
  const pixel = { data: new Uint8ClampedArray([9, 9, 9, 255]), width: 1, height: 1 };
  expect(traceImage(to_svg, pixel, {}).originalSize).toEqual({ width: 1, height: 1 });
});

test('passes all options to the tracer, in its own units', async () => {
  const tracer = vi.fn(() => '<svg/>');
  const image = { data: new Uint8ClampedArray([9, 9, 9, 255]), width: 1, height: 1 };
  traceImage(tracer, image, { mode: 'polygon', colorPrecision: undefined });
  traceImage(tracer, image, { colorPrecision: 8, filterSpeckle: 10, cornerThreshold: 180 });
  const given = tracer.mock.calls.map((call: readonly unknown[]) => call[3]);
  const defaults = {
    binary: false,
    mode: 'spline',
    hierarchical: 'stacked',
    colorPrecision: 2,
    layerDifference: 16,
    filterSpeckle: 16,
    cornerThreshold: Math.PI / 4,
    lengthThreshold: 4,
    spliceThreshold: Math.PI / 8,
    pathPrecision: 2,
    maxIterations: 10,
  };
  expect(given).toEqual([
    { ...defaults, mode: 'polygon' },
    { ...defaults, colorPrecision: 0, filterSpeckle: 100, cornerThreshold: 0.75 * Math.PI },
  ]);
});
