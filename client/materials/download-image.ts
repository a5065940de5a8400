/** Saves an image as a file of its own. The window asks where to. */
import { downloadFile } from '@/lib/generator/project-file/pickers';
import { writeRgbaPng } from '@/lib/generator/raster/png-writer';
import {
  detectImageFormat,
  imageFormatExtension,
  imageFormatMimeType,
  isAnimatedWebp,
} from '@/lib/utils/image/image-format';
import { fetchImage } from './fetch-image';

export interface ImageDownload {
  readonly blob: Blob;
  /** Null: the file keeps its name. */
  readonly extension: string | null;
}

/** Saves the image at any address under the name, with the ending of what the file really holds. */
export async function downloadImageSource(url: string, fileName: string): Promise<void> {
  const response = await fetchImage(url);
  if (!response.ok) throw new Error(`Failed to fetch image: ${response.status}`);
  const { blob, extension } = await prepareImageDownload(new Uint8Array(await response.arrayBuffer()));
  downloadFile(blob, extension ? `${fileName.replace(/\.[^./]+$/, '')}.${extension}` : fileName);
}

export async function prepareImageDownload(bytes: Uint8Array<ArrayBuffer>): Promise<ImageDownload> {
  const format = detectImageFormat(bytes);
  // A PNG would hold its first picture only.
  if (format === 'webp' && isAnimatedWebp(bytes)) {
    return { blob: new Blob([bytes], { type: 'image/webp' }), extension: 'webp' };
  }
  const isConverted = format === 'webp' || format === 'avif';
  return {
    blob: isConverted
      ? await convertToPng(bytes.buffer, format)
      : new Blob([bytes], { type: imageFormatMimeType(format) }),
    extension: imageFormatExtension(format),
  };
}

/** Without a canvas, which would lose the colours of transparent pixels. */
async function convertToPng(file: ArrayBuffer, format: 'webp' | 'avif'): Promise<Blob> {
  const [{ default: decode }, { ImageKernels }] = await Promise.all([
    format === 'webp' ? import('@jsquash/webp/decode') : import('@jsquash/avif/decode'),
    import('@/lib/generator/raster/kernels/kernels'),
  ]);
  const pixels = await decode(file);
  if (!pixels) throw new Error('Failed to decode AVIF image');
  const { bytes, type } = await writeRgbaPng(await ImageKernels.load(), pixels);
  return new Blob([bytes], { type });
}
