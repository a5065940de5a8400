// Pixels and masks in other sizes. Surfaces are made small after use: their memory would stay until the next clean-up.

export interface Size {
  readonly width: number;
  readonly height: number;
}

/** One value from 0 to 1 for each pixel. */
export interface Plane extends Size {
  readonly values: Float32Array;
}

export type Surface = OffscreenCanvasRenderingContext2D;

export function createSurface({ width, height }: Size): Surface {
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('2D canvas is unavailable');
  return context;
}

export function releaseSurface({ canvas }: Surface): void {
  canvas.width = 1;
  canvas.height = 1;
}

/** Lends a surface to `use`. */
export async function withSurface<T>(size: Size, use: (surface: Surface) => T | Promise<T>): Promise<T> {
  const surface = createSurface(size);
  try {
    return await use(surface);
  } finally {
    releaseSurface(surface);
  }
}

/** The picture as it is meant to be seen: cameras store some turned. */
export async function decodeImagePixels(file: Blob): Promise<ImageData> {
  const bitmap = await createImageBitmap(file, { imageOrientation: 'from-image', premultiplyAlpha: 'none' });
  const { width, height } = bitmap;
  try {
    return await withSurface(bitmap, (surface) => {
      surface.drawImage(bitmap, 0, 0);
      return surface.getImageData(0, 0, width, height);
    });
  } finally {
    bitmap.close();
  }
}

/** Stretched to the new size, whatever its proportions. */
export function resizePixels(source: Surface, size: Size): Promise<ImageData> {
  return withSurface(size, (surface) => {
    surface.imageSmoothingEnabled = true;
    surface.imageSmoothingQuality = 'high';
    surface.drawImage(source.canvas, 0, 0, size.width, size.height);
    return surface.getImageData(0, 0, size.width, size.height);
  });
}

/** By way of a grey picture, so its values come out in 256 steps. */
export function resizeMask({ values, width, height }: Plane, size: Size): Promise<Plane> {
  return withSurface({ width, height }, async (surface) => {
    const grey = new ImageData(width, height);
    const levels = new Uint32Array(grey.data.buffer);
    for (let index = 0; index < levels.length; index += 1) {
      const level = Math.round(255 * Math.min(1, Math.max(0, values[index] || 0)));
      levels[index] = 0xff000000 + level * 0x010101;
    }
    surface.putImageData(grey, 0, 0);
    const { data } = await resizePixels(surface, size);
    const resized = new Float32Array(size.width * size.height);
    for (let index = 0; index < resized.length; index += 1) resized[index] = (data[4 * index] ?? 0) / 255;
    return { ...size, values: resized };
  });
}
