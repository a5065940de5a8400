// Converts images to strips and back. Large images take seconds, so the page gets a pause between two strips.
import { decodeImage } from '@/lib/utils/image/decode-image';
import { drawInFrame, isSvg } from '@/lib/utils/image/draw-in-frame';
import { identifyImage } from '@/lib/utils/image/image-format';
import { toRasterImage } from '@/lib/utils/image/prepare-image';
import { yieldToEventLoop } from '@/lib/utils/yield-to-event-loop';
import type { BasicEditAdjustments } from './adjustments';
import { createContext } from './context';
import type { PngRequest, PngResponse } from './png.worker';
import { createStripImage, cutSquare, type Square, STRIP_ROWS, type StripImage } from './strip-image';

/** The minimum length of a rendered SVG's longer side, which is enough for an icon. */
const VECTOR_SIDE = 1024;
/** Limits the size that an SVG specifies for itself, which can be any number. Each pixel takes time to draw. */
const MAX_VECTOR_SIDE = 4096;

/** The SVG that an image shows, the position of the image in it, and the size of a pixel in the SVG's units. */
interface Source {
  readonly svg: Blob;
  readonly x: number;
  readonly y: number;
  readonly scale: number;
}

/** The sources of images that show an SVG without any edits. */
const sources = new WeakMap<StripImage, Source>();

export async function readStripImage(file: Blob, signal?: AbortSignal): Promise<StripImage> {
  const image = await identifyImage(file);
  if (!isSvg(image)) return readStrips(await decodeImage(image), signal);
  const { bitmap, scale } = await drawWhole(image);
  const stripImage = await readStrips(bitmap, signal);
  sources.set(stripImage, { svg: image, x: 0, y: 0, scale });
  return stripImage;
}

/** Renders an SVG again if possible, because a logo in the corner of a page has too few pixels for an icon. */
export async function cropStripImage(image: StripImage, square: Square): Promise<StripImage> {
  const source = sources.get(image);
  const drawn = source && (await drawSquare(source, square).catch(() => null));
  return drawn ?? cutSquare(image, square);
}

async function drawSquare({ svg, scale, ...origin }: Source, square: Square): Promise<StripImage> {
  const [x, y, size] = [origin.x + square.x * scale, origin.y + square.y * scale, square.size * scale];
  const side = Math.max(VECTOR_SIDE, Math.trunc(square.size));
  const { images } = await drawInFrame(svg, [side], undefined, [x, y, size, size]);
  const image = await readStrips(await decodeImage(images[0] ?? svg));
  sources.set(image, { svg, x, y, scale: size / side });
  return image;
}

async function readStrips(bitmap: ImageBitmap, signal?: AbortSignal): Promise<StripImage> {
  const { width, height } = bitmap;
  try {
    const context = createContext(width, Math.min(height, STRIP_ROWS));
    return await createStripImage({ width, height }, async (from, to) => {
      await yieldToEventLoop();
      signal?.throwIfAborted();
      context.clearRect(0, 0, width, STRIP_ROWS);
      context.drawImage(bitmap, 0, -from);
      return context.getImageData(0, 0, width, to - from).data;
    });
  } finally {
    bitmap.close();
  }
}

/** Writes the image as a PNG, with adjusted colours. This takes seconds for a large image, so a worker does it. */
export async function writePng(image: StripImage, adjustments: BasicEditAdjustments): Promise<Blob> {
  const worker = new Worker(new URL('./png.worker.ts', import.meta.url), { type: 'module' });
  const { promise, resolve, reject } = Promise.withResolvers<Blob>();
  worker.onmessage = ({ data }: MessageEvent<PngResponse>) =>
    data instanceof Blob ? resolve(data) : reject(new Error(data));
  worker.onerror = ({ message }) => reject(new Error(message || 'Failed to create blob'));
  try {
    const send = (message: PngRequest) => worker.postMessage(message);
    send({ width: image.width, height: image.height, adjustments });
    for (const strip of image.strips) {
      await yieldToEventLoop();
      send(strip);
    }
    return await promise;
  } finally {
    worker.terminate();
  }
}

export async function decodeImageOrSvg(file: Blob): Promise<ImageBitmap> {
  const image = await identifyImage(file);
  return isSvg(image) ? (await drawWhole(image)).bitmap : decodeImage(image);
}

async function drawWhole(svg: Blob) {
  const own = await drawInFrame(svg, []);
  const longer = Math.max(own.width, own.height);
  const side = Math.min(Math.max(longer, VECTOR_SIDE), MAX_VECTOR_SIDE);
  return { bitmap: await decodeImage(await toRasterImage(svg, side)), scale: longer / side };
}
