/**
 * Saves images as files that other programs open: AVIF and WebP become PNG, unless the WebP is animated. The extension
 * matches the content.
 */
import { downloadFile } from '@/lib/generator/project-file/pickers';
import { ImageKernels } from '@/lib/generator/raster/kernels/kernels';
import { writeRgbaPng } from '@/lib/generator/raster/png-writer';
import type { PixelImage } from '@/lib/generator/raster/recipes';
import { detectImageFormat, type ImageFormat, imageFormatMimeType } from '@/lib/utils/image/image-format';
import { fetchImage } from './fetch-image';

export interface ImageDownload {
  readonly blob: Blob;
  /** Null for an unknown format: the file keeps its name. */
  readonly extension: 'png' | 'jpg' | 'svg' | 'webp' | 'gif' | 'ico' | 'bmp' | null;
}

/** Downloads the image at any URL. The window asks the user where to save it. */
export async function downloadImageSource(url: string, fileName: string): Promise<void> {
  const response = await fetchImage(url);
  if (!response.ok) throw new Error(`Failed to fetch image: ${response.status}`);
  const download = await prepareImageDownload(new Uint8Array(await response.arrayBuffer()));
  downloadFile(download.blob, getImageFileName(fileName, download));
}

export async function prepareImageDownload(bytes: Uint8Array<ArrayBuffer>): Promise<ImageDownload> {
  const format = detectImageFormat(bytes);
  const original = new Blob([bytes], { type: imageFormatMimeType(format) });
  if (format !== 'webp' && format !== 'avif') return { blob: original, extension: imageFormatExtension(format) };
  // A PNG would lose the animation.
  if (format === 'webp' && isAnimatedWebp(bytes)) return { blob: original, extension: 'webp' };
  const png = await writeRgbaPng(await ImageKernels.load(), await readPixels(original));
  return { blob: new Blob([png.bytes], { type: png.type }), extension: 'png' };
}

/** "icon.webp" → "icon.png" */
export const getImageFileName = (name: string, { extension }: Pick<ImageDownload, 'extension'>): string =>
  extension ? `${name.replace(/\.[^./]*$/, '')}.${extension}` : name;

export function imageFormatExtension(format: ImageFormat): ImageDownload['extension'] {
  if (format === 'unknown') return null;
  if (format === 'jpeg') return 'jpg';
  return format === 'webp' || format === 'avif' ? 'png' : format;
}

/** Applies the colour profile. Unlike a canvas, a video frame keeps the exact colours of translucent pixels. */
async function readPixels(file: Blob): Promise<PixelImage> {
  const bitmap = await createImageBitmap(file, { premultiplyAlpha: 'none' });
  const { width, height } = bitmap;
  const frame = new VideoFrame(bitmap, { timestamp: 0 });
  try {
    const data = new Uint8ClampedArray(frame.allocationSize({ format: 'RGBA' }));
    await frame.copyTo(data, { format: 'RGBA' });
    return { data, width, height };
  } finally {
    frame.close();
    bitmap.close();
  }
}

/** Reads the animation flag of the extended header. */
const isAnimatedWebp = (bytes: Uint8Array) =>
  String.fromCharCode(...bytes.subarray(12, 16)) === 'VP8X' && ((bytes[20] ?? 0) & 2) !== 0;
