// Reduces an image to a palette of at most 256 colours.
import type { ImageKernels, IndexedImage } from './kernels/kernels';
import type { PixelImage } from './recipes';
import type { QuantizeOptions } from './types';

/** The mean colour error that costs one point of quality. */
const DISTANCE_PER_POINT = 0.08;

/** Throws when the image is too small or can't reach `minQuality`. */
export function quantizeImage(
  kernels: ImageKernels,
  image: PixelImage,
  { minQuality = 0, targetQuality = 80, speed = 4, maxColors = 0 }: QuantizeOptions,
): IndexedImage {
  if (image.width < 4 || image.height < 4) throw new Error('Image too small for quantization');
  const reduced = kernels.reduce(image, {
    maxColors: Math.min(256, Math.max(2, maxColors || 256)),
    targetError: ((100 - targetQuality) * DISTANCE_PER_POINT) ** 2,
    rounds: Math.max(0, Math.ceil((10 - speed) / 3)),
  });
  const quality = Math.max(0, 100 - reduced.error / DISTANCE_PER_POINT);
  if (quality < minQuality) throw new Error(`Palette quality ${Math.floor(quality)} is below ${minQuality}`);
  return reduced;
}

/** Converts an indexed image back to RGBA pixels. */
export function expandPalette({ width, height, palette, indices }: IndexedImage): PixelImage {
  const pixels = new Uint32Array(width * height);
  for (let pixel = 0; pixel < indices.length; pixel++) pixels[pixel] = palette[indices[pixel] ?? 0] ?? 0;
  return { width, height, data: new Uint8ClampedArray(pixels.buffer) };
}
