// Brings pictures into strips and out again. Large ones take seconds: the page stays free between two strips.
import { readAsDataUrl } from '@/lib/utils/image/data-url';
import { decodeImage } from '@/lib/utils/image/decode-image';
import { loadPicture } from '@/lib/utils/image/load-picture';
import { makeRoom } from '@/lib/utils/make-room';
import type { BasicEditAdjustments } from './adjustments';
import { createContext } from './context';
import type { PngAnswer, PngRequest } from './png.worker';
import { createStripImage, STRIP_ROWS, type StripImage } from './strip-image';

/** Vector drawings have no pixels of their own. Their longer side gets as many as an icon needs, or as it asks for. */
const VECTOR_SIDE = 1024;
/** What they ask for may be any number, and each pixel is drawn from all that they hold. */
const MAX_VECTOR_SIDE = 4096;

interface DecodedPicture {
  readonly source: ImageBitmap | HTMLImageElement;
  readonly width: number;
  readonly height: number;
  readonly release: () => void;
}

export async function readPicture(file: Blob, signal?: AbortSignal): Promise<StripImage> {
  const { source, width, height, release } = await decodePicture(file);
  try {
    const context = createContext(width, Math.min(height, STRIP_ROWS));
    return await createStripImage({ width, height }, async (from, to) => {
      await makeRoom();
      signal?.throwIfAborted();
      context.clearRect(0, 0, width, STRIP_ROWS);
      context.drawImage(source, 0, -from, width, height);
      return context.getImageData(0, 0, width, to - from).data;
    });
  } finally {
    release();
  }
}

/** The image as a PNG, in its adjusted colours. A worker writes it: that takes seconds for a large one. */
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
      await makeRoom();
      send(strip);
    }
    return await promise;
  } finally {
    worker.terminate();
  }
}

export async function decodePicture(file: Blob): Promise<DecodedPicture> {
  if (!file.type.startsWith('image/svg')) {
    const source = await decodeImage(file);
    return { source, width: source.width, height: source.height, release: () => source.close() };
  }
  // From any other address, a canvas would keep the pixels of drawings with parts for other programs to itself.
  const source = await loadPicture(await readAsDataUrl(file), 'Failed to load image');
  const { naturalWidth, naturalHeight } = source;
  const asked = Math.max(naturalWidth, naturalHeight);
  const scale = Math.min(Math.max(asked, VECTOR_SIDE), MAX_VECTOR_SIDE) / asked;
  const [width, height] = [naturalWidth, naturalHeight].map((side) => Math.max(1, Math.round(side * scale)));
  return { source, width: width || VECTOR_SIDE, height: height || VECTOR_SIDE, release: () => {} };
}
