import { decompressFrame, type ParsedFrame, type ParsedGif, parseGIF } from 'gifuct-js';
import type { AnimationFrame } from '../crops';
import { removeSheetBackground } from '../sheet-background';
import { createCanvas } from './canvas';

const MAX_BYTES = 33_554_432;

export interface DecodedIconAnimation {
  readonly size: number;
  readonly frames: readonly AnimationFrame[];
}

/** Decodes an animated icon into complete frames without their background. */
export async function decodeIconGif(
  file: Blob,
  monochrome: boolean,
  signal?: AbortSignal,
): Promise<DecodedIconAnimation> {
  if (file.size > MAX_BYTES) throw new Error('Animation is too large');
  const gif = parseGIF(await file.arrayBuffer());
  const images = gif.frames.filter((frame) => 'image' in frame);
  const { width: size, height } = gif.lsd;
  if (size < 16 || size > 1024 || size !== height || images.length < 2 || images.length > 16) {
    throw new Error('Expected a square animation with 2–16 frames, at most 1024 px');
  }
  const settings = { message: 'Canvas unavailable', willReadFrequently: true };
  const composition = createCanvas(size, size, settings);
  const patch = createCanvas(size, size, settings);
  const output = createCanvas(size, size, settings);
  const frames: AnimationFrame[] = [];
  for (const image of images) {
    signal?.throwIfAborted();
    const frame = decompress(image, gif, size);
    const undo = compose(frame, composition, patch);
    const pixels = composition.getImageData(0, 0, size, size);
    undo();
    removeSheetBackground(pixels.data, size, size, monochrome);
    output.putImageData(pixels, 0, 0);
    const png = await output.canvas.convertToBlob({ type: 'image/png' });
    frames.push({ png, durationMs: Math.max(20, frame.delay || 100) });
  }
  signal?.throwIfAborted();
  return { size, frames };
}

type Canvas = OffscreenCanvasRenderingContext2D;
type GifImage = Extract<ParsedGif['frames'][number], { readonly image: unknown }>;

function decompress(image: GifImage, { gct }: ParsedGif, size: number): ParsedFrame {
  const { left, top, width, height } = image.image.descriptor;
  if (width < 1 || height < 1 || left + width > size || top + height > size) {
    throw new Error('Invalid GIF frame dimensions');
  }
  // The decoder would allocate gigabytes for its tables.
  if (image.image.data.minCodeSize > 8) throw new Error('Invalid GIF frame');
  return decompressFrame(image, gct, true);
}

const RESTORE_BACKGROUND = 2;
const RESTORE_PREVIOUS = 3;

/** Draws the frame over the previous ones. Returns a function that removes it again as its disposal type demands. */
function compose({ dims, patch: pixels, disposalType }: ParsedFrame, composition: Canvas, patch: Canvas): () => void {
  const { width, height } = composition.canvas;
  const before = disposalType === RESTORE_PREVIOUS && composition.getImageData(0, 0, width, height);
  patch.clearRect(0, 0, width, height);
  patch.putImageData(new ImageData(new Uint8ClampedArray(pixels), dims.width, dims.height), dims.left, dims.top);
  composition.drawImage(patch.canvas, 0, 0);
  return () => {
    if (before) composition.putImageData(before, 0, 0);
    if (disposalType === RESTORE_BACKGROUND) composition.clearRect(dims.left, dims.top, dims.width, dims.height);
  };
}
