// Makes PNG files smaller by reducing them to a palette. A failure never breaks an export: the caller gets the original
// file back.
import { type QuantizeOptions, rasterFromBlob } from '@/lib/generator/raster';

export type { QuantizeOptions } from '@/lib/generator/raster';

const BATCH = 5;

export async function quantizePNG(blob: Blob, options: QuantizeOptions = {}): Promise<Blob> {
  try {
    if (!blob?.size) throw new Error('Empty or invalid blob');
    const raster = await rasterFromBlob(blob);
    return await raster.quantized(options).toPng();
  } catch (error) {
    console.error('PNG quantization failed:', error);
    return blob;
  }
}

/** Like `quantizePNG` for many files, in the order of the input. */
export async function batchQuantizePNG(blobs: readonly Blob[], options: QuantizeOptions = {}): Promise<Blob[]> {
  const quantized: Blob[] = [];
  for (let start = 0; start < blobs.length; start += BATCH) {
    const group = blobs.slice(start, start + BATCH);
    quantized.push(...(await Promise.all(group.map((blob) => quantizePNG(blob, options)))));
  }
  return quantized;
}

/** False when the workers that reduce colours can't start. */
export async function isQuantizationAvailable(): Promise<boolean> {
  try {
    const canvas = new OffscreenCanvas(4, 4);
    canvas.getContext('2d');
    await rasterFromBlob(await canvas.convertToBlob());
    return true;
  } catch {
    return false;
  }
}
