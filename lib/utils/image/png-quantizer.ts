// Makes PNG files smaller by reducing them to a palette. It never breaks an export: whatever goes wrong, the caller
// gets its own file back.
import { pool, rasterFromBlob } from '@/lib/generator/raster/icon-raster';
import type { QuantizeOptions } from '@/lib/generator/raster/types';

export type { QuantizeOptions } from '@/lib/generator/raster/types';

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

/** The same for many files, five at a time, in the order of the input. */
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
    await pool.run('quantize', { image: new ImageData(4, 4), options: {} });
    return true;
  } catch {
    return false;
  }
}
