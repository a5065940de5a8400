// Converts pictures to strips and back. Large ones take seconds, so the page gets a pause between two strips.
import { decodeImage } from '@/lib/utils/image/decode-image';
import { drawInFrame, isDrawing } from '@/lib/utils/image/drawing-frame';
import { identifyImage } from '@/lib/utils/image/image-format';
import { toPicture } from '@/lib/utils/image/load-picture';
import { yieldToEventLoop } from '@/lib/utils/yield-to-event-loop';
import type { BasicEditAdjustments } from './adjustments';
import { createContext } from './context';
import type { PngAnswer, PngRequest } from './png.worker';
import { createStripImage, cutSquare, type Square, STRIP_ROWS, type StripImage } from './strip-image';

/** The minimum length of a rendered SVG's longer side, which is enough for an icon. */
const VECTOR_SIDE = 1024;
/** Limits the size that an SVG specifies for itself, which can be any number. Each pixel takes time to draw. */
const MAX_VECTOR_SIDE = 4096;

/** The SVG that an image shows, the position of the image in it, and the size of a pixel in the SVG's units. */
interface Source {
  readonly drawing: Blob;
  readonly x: number;
  readonly y: number;
  readonly scale: number;
}

/** The sources of images that show an SVG without any edits. */
const sources = new WeakMap<StripImage, Source>();

export async function readPicture(file: Blob, signal?: AbortSignal): Promise<StripImage> {
  const drawing = await identifyImage(file);
  if (!isDrawing(drawing)) return readStrips(await decodeImage(drawing), signal);
  const { picture, scale } = await drawWhole(drawing);
  const image = await readStrips(picture, signal);
  sources.set(image, { drawing, x: 0, y: 0, scale });
  return image;
}

/** Renders an SVG again if possible, because a logo in the corner of a page has too few pixels for an icon. */
export async function cropPicture(image: StripImage, square: Square): Promise<StripImage> {
  const source = sources.get(image);
  const drawn = source && (await drawSquare(source, square).catch(() => null));
  return drawn ?? cutSquare(image, square);
}

async function drawSquare({ drawing, scale, ...from }: Source, square: Square): Promise<StripImage> {
  const [x, y, size] = [from.x + square.x * scale, from.y + square.y * scale, square.size * scale];
  const side = Math.max(VECTOR_SIDE, Math.trunc(square.size));
  const { pictures } = await drawInFrame(drawing, [side], undefined, [x, y, size, size]);
  const image = await readStrips(await decodeImage(pictures[0] ?? drawing));
  sources.set(image, { drawing, x, y, scale: size / side });
  return image;
}

async function readStrips(picture: ImageBitmap, signal?: AbortSignal): Promise<StripImage> {
  const { width, height } = picture;
  try {
    const context = createContext(width, Math.min(height, STRIP_ROWS));
    return await createStripImage({ width, height }, async (from, to) => {
      await yieldToEventLoop();
      signal?.throwIfAborted();
      context.clearRect(0, 0, width, STRIP_ROWS);
      context.drawImage(picture, 0, -from);
      return context.getImageData(0, 0, width, to - from).data;
    });
  } finally {
    picture.close();
  }
}

/** Writes the image as a PNG, with adjusted colours. This takes seconds for a large image, so a worker does it. */
export async function writePng(image: StripImage, adjustments: BasicEditAdjustments): Promise<Blob> {
  const worker = new Worker(new URL('./png.worker.ts', import.meta.url), { type: 'module' });
  const { promise, resolve, reject } = Promise.withResolvers<Blob>();
  worker.onmessage = ({ data }: MessageEvent<PngAnswer>) =>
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

export async function decodePicture(file: Blob): Promise<ImageBitmap> {
  const image = await identifyImage(file);
  return isDrawing(image) ? (await drawWhole(image)).picture : decodeImage(image);
}

async function drawWhole(drawing: Blob) {
  const own = await drawInFrame(drawing, []);
  const longer = Math.max(own.width, own.height);
  const side = Math.min(Math.max(longer, VECTOR_SIDE), MAX_VECTOR_SIDE);
  return { picture: await decodeImage(await toPicture(drawing, side)), scale: longer / side };
}
