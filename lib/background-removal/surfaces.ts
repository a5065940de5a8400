// Resizes pixels and masks. Surfaces are shrunk after use, to free their memory before garbage collection.
import { decodeImage } from '@/lib/utils/image/decode-image';

export interface Size {
  readonly width: number;
  readonly height: number;
}

/** One value from 0 to 1 for each pixel. */
export interface Plane extends Size {
  readonly values: Float32Array;
}

export type Surface = OffscreenCanvasRenderingContext2D;

function createSurface({ width, height }: Size): Surface {
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('2D canvas is unavailable');
  return context;
}

export function releaseSurface({ canvas }: Surface): void {
  canvas.width = 1;
  canvas.height = 1;
}

/** Calls `use` with a temporary surface. */
async function withSurface<T>(size: Size, use: (surface: Surface) => T | Promise<T>): Promise<T> {
  const surface = createSurface(size);
  try {
    return await use(surface);
  } finally {
    releaseSurface(surface);
  }
}

/**
 * Decodes an image, and rotates it as its metadata says. Returns its surface instead of its pixels, which take a
 * gigabyte for a large image.
 */
export async function decodeImagePixels(file: Blob): Promise<Surface> {
  const bitmap = await decodeImage(file, { imageOrientation: 'from-image', premultiplyAlpha: 'none' });
  try {
    const surface = createSurface(bitmap);
    surface.drawImage(bitmap, 0, 0);
    return surface;
  } finally {
    bitmap.close();
  }
}

/** Stretches the image to the new size, whatever its proportions. */
export function resizePixels(source: Surface, size: Size): Promise<ImageData> {
  return withSurface(size, (surface) => readStretched(surface, source, size, 0));
}

/** Resizes the mask as a grey image, which rounds its values to 256 steps. */
export function resizeMask(mask: Plane, size: Size): Promise<Plane> {
  return withSurface(mask, async (grey) => {
    drawMask(grey, mask);
    const { data } = await resizePixels(grey, size);
    const values = new Float32Array(size.width * size.height);
    for (let pixel = 0; pixel < values.length; pixel += 1) values[pixel] = (data[4 * pixel] ?? 0) / 255;
    return { ...size, values };
  });
}

const STRIP_PIXELS = 1_000_000;

/** Multiplies the image's alpha by the mask, which is stretched to the image's size. */
export function applyMask(surface: Surface, mask: Plane): Promise<void> {
  const { width, height } = surface.canvas;
  const rows = Math.min(height, Math.ceil(STRIP_PIXELS / width));
  return withSurface(mask, (grey) => {
    drawMask(grey, mask);
    return withSurface({ width, height: rows }, (stretched) => {
      for (let top = 0; top < height; top += rows) {
        const levels = readStretched(stretched, grey, { width, height }, top).data;
        const strip = surface.getImageData(0, top, width, Math.min(rows, height - top));
        for (let alpha = 3; alpha < strip.data.length; alpha += 4) {
          strip.data[alpha] = Math.round(((strip.data[alpha] ?? 0) * (levels[alpha - 1] ?? 0)) / 255);
        }
        surface.putImageData(strip, 0, top);
      }
    });
  });
}

/** Stretches the source to `size` and returns the rows from `top` on that fit on `surface`. */
function readStretched(surface: Surface, source: Surface, { width, height }: Size, top: number): ImageData {
  surface.clearRect(0, 0, surface.canvas.width, surface.canvas.height);
  surface.imageSmoothingEnabled = true;
  surface.imageSmoothingQuality = 'high';
  surface.drawImage(source.canvas, 0, -top, width, height);
  return surface.getImageData(0, 0, surface.canvas.width, surface.canvas.height);
}

function drawMask(surface: Surface, { values, width, height }: Plane): void {
  const grey = new ImageData(width, height);
  const pixels = new Uint32Array(grey.data.buffer);
  for (let pixel = 0; pixel < pixels.length; pixel += 1) {
    const level = Math.round(255 * Math.min(1, Math.max(0, values[pixel] || 0)));
    pixels[pixel] = 0xff000000 + level * 0x010101;
  }
  surface.putImageData(grey, 0, 0);
}
