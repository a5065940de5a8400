/**
 * The one place that decides whether bytes are an image that this application can draw, and as what. Whatever people and
 * agents bring in passes here.
 */
import { measureDrawing } from './drawing-cost';
import { type DrawableFormat, detectImageFormat, imageFormatMimeType } from './image-format';
import { ImageRefusal, type RefusalReason } from './image-refusal';
import { readRasterSize } from './raster-size';

/** What the service and the pages can still handle. */
export const MAX_FILE_BYTES = 200 * 1024 * 1024;
/** No canvas holds more. */
const MAX_PIXELS = 2 ** 28;
/** How often pictures within pictures are looked at. */
const MAX_NESTING = 8;

export interface ReadableImage {
  readonly format: DrawableFormat;
  readonly mimeType: string;
}

/** Fails with an `ImageRefusal`. */
export function readImage(bytes: Uint8Array, fileName: string): ReadableImage {
  const image = judge(bytes, 0);
  if (typeof image === 'string') throw new ImageRefusal(fileName, image);
  return { format: image.format, mimeType: imageFormatMimeType(image.format) };
}

/** For what is kept whether it can be drawn or not. True, too, for a drawing that merely can't be read. */
export const isEndlessDrawing = (bytes: Uint8Array): boolean =>
  detectImageFormat(bytes) === 'svg' && judge(bytes, 0) === 'endless';

interface Judged {
  readonly format: DrawableFormat;
  readonly pixels: number;
  /** Of a drawing: how much there is to draw. */
  readonly cost: number;
}

function judge(bytes: Uint8Array, nesting: number): Judged | RefusalReason {
  const format = detectImageFormat(bytes);
  if (format === 'unknown') return 'unknown';
  if (format === 'svg') return judgeDrawing(bytes, nesting);
  const size = readRasterSize(format, bytes);
  if (!size) return 'damaged';
  const pixels = size.width * size.height;
  if (pixels > MAX_PIXELS) return 'too-large';
  return pixels > 0 ? { format, pixels, cost: 1 } : 'damaged';
}

/** Pictures within a drawing are drawn with it. Together they may be as large as one that comes alone. */
function judgeDrawing(bytes: Uint8Array, nesting: number): Judged | RefusalReason {
  let pixels = 0;
  const measurePicture = (picture: Uint8Array) => {
    const image = nesting < MAX_NESTING ? judge(picture, nesting + 1) : 'endless';
    if (image === 'endless' || image === 'too-large') return Number.POSITIVE_INFINITY;
    if (typeof image === 'string') return 0; // nothing is drawn there
    pixels += image.pixels;
    return pixels > MAX_PIXELS ? Number.POSITIVE_INFINITY : image.cost;
  };
  try {
    const cost = measureDrawing(bytes, measurePicture);
    return Number.isFinite(cost) ? { format: 'svg', pixels, cost } : 'endless';
  } catch {
    return 'damaged';
  }
}
