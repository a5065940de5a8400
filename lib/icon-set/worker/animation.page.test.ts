import { expect, test } from 'vitest';
import { paintArea, readPixels } from '@/lib/testing/test-images';
import { type GifFrame, writeGif } from '../testing/write-gif';
import { encodeAnimatedWebp } from './animated-webp';
import { encodeApng } from './apng';
import { decodeIconGif } from './icon-gif';

const paint = async (color: string, side = 24) => (await fetch(paintArea(color, side))).blob();

/** Lists the type of each chunk, with its sequence number if it has one. */
async function listChunks(file: Blob): Promise<string[]> {
  const view = new DataView(await file.arrayBuffer());
  const chunks: string[] = [];
  for (let offset = 8; offset < view.byteLength; offset += view.getUint32(offset) + 12) {
    const type = String.fromCharCode(...new Uint8Array(view.buffer, offset + 4, 4));
    chunks.push(/fcTL|fdAT/.test(type) ? `${type} ${view.getUint32(offset + 8)}` : type);
  }
  return chunks;
}

async function readAnimation(file: Blob) {
  const decoder = new ImageDecoder({ data: await file.arrayBuffer(), type: file.type.replace('apng', 'png') });
  await decoder.tracks.ready;
  await decoder.completed;
  const track = decoder.tracks.selectedTrack;
  const frames = [];
  for (let frameIndex = 0; frameIndex < (track?.frameCount ?? 0); frameIndex++) {
    const { image } = await decoder.decode({ frameIndex });
    const context = new OffscreenCanvas(image.displayWidth, image.displayHeight).getContext('2d');
    context?.drawImage(image, 0, 0);
    const pixel = [...(context?.getImageData(image.displayWidth / 2, image.displayHeight / 2, 1, 1).data ?? [])];
    frames.push({ ms: (image.duration ?? 0) / 1000, side: image.displayWidth, pixel });
    image.close();
  }
  return { loops: track?.repetitionCount, frames };
}

test('APNG and WebP keep the duration of each frame, and loop forever', async () => {
  const frames = [
    { png: await paint('red'), durationMs: 40 },
    { png: await paint('rgb(0 0 255 / 50%)'), durationMs: 250 },
    { png: await paint('transparent'), durationMs: 1000 },
  ];
  const expected = (side: number) => ({
    loops: Number.POSITIVE_INFINITY,
    frames: [
      { ms: 40, side, pixel: [255, 0, 0, 255] },
      { ms: 250, side, pixel: [0, 0, 255, 128] },
      { ms: 1000, side, pixel: [0, 0, 0, 0] },
    ],
  });
  const apng = await encodeApng(frames);
  // The browser writes two data chunks for each image.
  expect((await listChunks(apng)).join(', ')).toBe(
    'IHDR, acTL, fcTL 0, IDAT, IDAT, fcTL 1, fdAT 2, fdAT 3, fcTL 4, fdAT 5, fdAT 6, IEND',
  );
  expect(await readAnimation(apng)).toEqual(expected(24));
  expect(await readAnimation(await encodeAnimatedWebp(frames, 48))).toEqual(expected(48));
});

test('replaces durations beyond the range of APNG with the nearest valid ones', async () => {
  const frames = [0, 70_000].map(async (durationMs) => ({ png: await paint('red'), durationMs }));
  const view = new DataView(await (await encodeApng(await Promise.all(frames))).arrayBuffer());
  const text = new TextDecoder('latin1').decode(view);
  const delays = [...text.matchAll(/fcTL/g)].map(({ index }) => [
    view.getUint16(index + 24),
    view.getUint16(index + 26),
  ]);
  expect(delays).toEqual([
    [1, 1000],
    [65_535, 1000],
  ]);
});

test.each([
  ['Animation needs 2–16 frames', ['red']],
  ['Animation frame formats differ', ['red', 'blue']],
  ['Invalid PNG frame', ['red', '']],
] as const)('refuses invalid APNG frames with the message "%s"', async (message, colors) => {
  const frames = colors.map(async (color, index) => ({
    png: color ? await paint(color, 24 + index) : new Blob(['x'.repeat(40)]),
    durationMs: 100,
  }));
  await expect(encodeApng(await Promise.all(frames))).rejects.toThrow(message);
});

const SIDE = 16;
const full = { width: SIDE, height: SIDE, color: 'red' } as const satisfies GifFrame;
const corner = { width: 8, height: 8, color: 'blue' } as const satisfies GifFrame;
const last = { left: 8, top: 8, width: 8, height: 8, color: 'green' } as const satisfies GifFrame;
const [RED, BLUE, GREEN, CLEAR] = [
  [255, 0, 0, 255],
  [0, 0, 255, 255],
  [0, 128, 0, 255],
  [0, 0, 0, 0],
];

test.each([
  { disposal: 0, corners: [BLUE, GREEN] },
  { disposal: 2, corners: [CLEAR, GREEN] },
  { disposal: 3, corners: [RED, GREEN] },
])('removes or keeps a GIF frame according to its disposal type $disposal', async ({ disposal, corners }) => {
  const gif = writeGif(SIDE, [
    { ...full, delay: 1 },
    { ...corner, disposal },
    { ...last, delay: 7 },
  ]);
  const { size, frames } = await decodeIconGif(gif, false);
  expect([size, ...frames.map(({ durationMs }) => durationMs)]).toEqual([SIDE, 20, 100, 70]);
  const images = await Promise.all(frames.map(({ png }) => readPixels(png)));
  expect(images[1]?.at(2, 2)).toEqual(BLUE);
  expect([images[2]?.at(2, 2), images[2]?.at(12, 12)]).toEqual(corners);
});

const WRONG_SHAPE = 'Expected a square animation with 2–16 frames, at most 1024 px';

test.each([
  ['a single frame', SIDE, [full], WRONG_SHAPE],
  ['17 frames', SIDE, Array(17).fill(full), WRONG_SHAPE],
  ['a side of 1025 pixels', 1025, [full, full], WRONG_SHAPE],
  ['a frame past the edge', SIDE, [full, { ...corner, left: 9 }], 'Invalid GIF frame dimensions'],
] as const)('a GIF with %s is refused', async (_, side, frames, message) => {
  await expect(decodeIconGif(writeGif(side, frames), false)).rejects.toThrow(message);
});

test('a damaged GIF whose tables would fill the memory is refused', async () => {
  const bytes = new Uint8Array(await writeGif(SIDE, [full, full]).arrayBuffer());
  bytes[bytes.lastIndexOf(0x2c) + 10] = 12;
  await expect(decodeIconGif(new Blob([bytes]), false)).rejects.toThrow('Invalid GIF frame');
});
