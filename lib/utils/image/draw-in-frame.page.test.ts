/*
 * Sends SVGs through `drawInFrame` and checks sizes, file types and single pixels of the results.
 * A pixel is compared as an exact colour string, so a half-transparent or unstyled shape fails as
 * well as a missing one. The first test also follows a request that times out through its retry to
 * the refusal that callers get.
 */
import { expect, test } from 'vitest';
import { freezeTimeouts } from '@/lib/testing/freeze-clock';
import { drawInFrame } from './draw-in-frame';
import { readImageRefusal } from './image-refusal';

const SVG = 'xmlns="http://www.w3.org/2000/svg"';
const toFile = (text: BlobPart) => new Blob([text], { type: 'image/svg+xml' });
/**
 * Writes one byte per letter, which suits codes up to 255. A `Blob` made from the string itself
 * would be UTF-8.
 */
const toLatin1 = (text: string) => Uint8Array.from(text, (letter) => letter.charCodeAt(0));

/** Nested masks: 10 shapes, each masked by 10 others, over ten levels. */
const ENDLESS = toFile(
  `<svg ${SVG} width="400" height="400">${Array.from(
    { length: 10 },
    (_, id) =>
      `<mask id="m${id}">${`<rect width="400" height="400" fill="#fff" ${id > 0 ? `mask="url(#m${id - 1})"` : ''}/>`.repeat(10)}</mask>`,
  ).join('')}<rect width="400" height="400" mask="url(#m9)"/></svg>`,
);

/**
 * Shifts the image so that the wanted pixel lands on a canvas of one pixel, and returns it as
 * "red,green,blue,alpha". A missing image becomes an empty `Blob`, which can't be decoded, so the
 * test fails.
 */
async function readPixel(image: Blob | undefined, x: number, y: number): Promise<string> {
  const context = new OffscreenCanvas(1, 1).getContext('2d');
  context?.drawImage(await createImageBitmap(image ?? new Blob()), -x, -y);
  return [...(context?.getImageData(0, 0, 1, 1).data ?? [])].join();
}

const RED = '255,0,0,255';
/**
 * The CSS colour `green` has 128 in its green channel, not 255.
 */
const GREEN = '0,128,0,255';
const CLEAR = '0,0,0,0';

test('refuses an endless SVG by its file name, while others are rendered', async () => {
  const endTime = freezeTimeouts(); // on a busy machine, others may also take long
  // The `catch` is attached at once because the refusal is only awaited at the end of the test.
  const refusal = drawInFrame(ENDLESS, [256], 'endless.svg').catch(readImageRefusal);
  const good = toFile(`<svg ${SVG} viewBox="0 0 2 1"><rect width="2" height="1" fill="red"/></svg>`);
  const drawn = await Promise.all(Array.from({ length: 20 }, () => drawInFrame(good, [64, 1024])));
  for (const { width, height, images } of drawn) {
    // The side of 64 is within the 512 pixels up to which images are WebP, and 1024 is above.
    expect([width / height, ...images.map(({ type }) => type)]).toEqual([2, 'image/webp', 'image/bmp']);
  }
  // At 1024 by 512 pixels this is the last corner, so the shape must fill the whole image.
  expect(await readPixel(drawn[0]?.images[1], 1023, 511)).toBe(RED);
  endTime();
  await expect.poll(endTime).toBe(1); // it is retried once, without others beside it
  expect(await refusal).toMatchObject({ fileName: 'endless.svg', reason: 'endless' });
});

test.each([
  ['an SVG without a size as a whole', '', [120, 110]],
  ['an SVG with a size in percent as a whole', 'width="100%" height="100%"', [120, 110]],
  ['an SVG with a size in pixels at that size', 'width="20" height="40"', [20, 40]],
  ['the part of an SVG that its viewBox specifies', 'viewBox="-10 0 60 60" width="30"', [30, 30]],
])('renders %s', async (_, attributes, size) => {
  // The path covers 100 by 90 units, and half of the stroke, 10 units, lies outside it on each
  // side. That makes the extent 120 by 110.
  const shapes = '<path d="M500 400h100v90h-100z" stroke="red" stroke-width="20" fill="green"/>';
  const { width, height, images } = await drawInFrame(toFile(`<svg ${SVG} ${attributes}>${shapes}</svg>`), [120]);
  expect([width, height]).toEqual(size);
  const isWhole = size[0] === 120;
  // As a whole, the drawing keeps its scale, and 5,5 is within the stroke, which is 20 wide. In
  // the other cases the shape, which starts near 490,390, lies outside the picture.
  expect(await readPixel(images[0], 5, 5)).toBe(isWhole ? RED : CLEAR);
  expect(await readPixel(images[0], 60, 55)).toBe(isWhole ? GREEN : CLEAR);
});

test.each(['ISO-8859-1', 'Windows-1252'])('decodes an SVG in %s', async (encoding) => {
  // The shape's id is a letter whose byte is invalid in UTF-8, so that its style only applies if the encoding is right.
  const text = `<?xml version="1.0" encoding="${encoding}"?><svg ${SVG} viewBox="0 0 1 1"><style>#ü{fill:green}</style><path id="&#252;" d="M0 0h1v1H0z"/></svg>`;
  // The path's id is a character reference, which reads alike in both encodings, so only the `#ü`
  // in the style depends on the decoding. Without a match the path stays black.
  const { images } = await drawInFrame(toFile(toLatin1(text)), [64]);
  expect(await readPixel(images[0], 32, 32)).toBe(GREEN);
});

test('runs no scripts of an SVG, and renders its light variant', async () => {
  // Empties the drawing if either the `onload` attribute or the script element runs, which would
  // leave the pixel clear.
  const spoil = "document.querySelector('svg').innerHTML = ''";
  const text = `<svg ${SVG} onload="${spoil}"><script>${spoil}</script><style>@media (prefers-color-scheme: dark) {path {fill: red}}</style><path fill="green" d="M0 0h9v9H0z"/></svg>`;
  const { images } = await drawInFrame(toFile(text), [64]);
  expect(await readPixel(images[0], 32, 32)).toBe(GREEN);
});

const MOVE = '<animate attributeName="opacity" values="0;1" begin="1s" dur="1s" fill="freeze"/>';
/**
 * With `both`, the opacity of 0 also applies during the delay of one second, so the first moment
 * shows nothing.
 */
const RULES = '<style>@keyframes in {from {opacity: 0}} path {animation: in 1s 1s both}</style>';
test.each([
  [
    'that fades in',
    `<svg ${SVG} viewBox="0 0 1 1"><path fill="green" opacity="0" d="M0 0h1v1H0z">${MOVE}</path></svg>`,
  ],
  ['that fades in through CSS', `<svg ${SVG} viewBox="0 0 1 1">${RULES}<path fill="green" d="M0 0h1v1H0z"/></svg>`],
  [
    'that appears later',
    `<svg ${SVG} viewBox="0 0 1 1"><path fill="green" opacity="0" d="M0 0h1v1H0z"><set attributeName="opacity" to="1" begin="1s"/></path></svg>`,
  ],
  [
    'that fades in repeatedly',
    `<svg ${SVG} viewBox="0 0 1 1"><path fill="green" d="M0 0h1v1H0z"><animate attributeName="opacity" values="0;1;0" dur="1s" repeatCount="indefinite"/></path></svg>`,
  ],
  [
    'that pulses through CSS with a negative delay',
    `<svg ${SVG} viewBox="0 0 1 1"><style>@keyframes p {0%, 100% {opacity: 0}} path {animation: p 2s -1s infinite}</style><path fill="green" d="M0 0h1v1H0z"/></svg>`,
  ],
])('renders the visible state of an SVG %s', async (_, text) => {
  // The one that repeats is opaque at 0.5 s and gone again at 1 s, so neither its first moment nor
  // the end of a cycle would pass.
  const { images } = await drawInFrame(toFile(text), [64]);
  expect(await readPixel(images[0], 32, 32)).toBe(GREEN);
});
