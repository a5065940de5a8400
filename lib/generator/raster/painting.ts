// Paints icons in workers because painting would block the page.
import type { ProcessingOptions } from '../processing-options';
import { pool } from './icon-raster';
import type { GlassFiles, RasterOutputs, SharedImage } from './recipes';

let lastId = 0;

export async function paintIcon(
  sourceBitmap: SharedImage,
  style: ProcessingOptions,
  size: number,
): Promise<SharedImage> {
  const id = ++lastId;
  return { id, ...(await paint(id, sourceBitmap, style, size, 'shared')) };
}

export function paintGlassFiles(
  sourceBitmap: SharedImage,
  style: ProcessingOptions,
  size: number,
): Promise<GlassFiles> {
  return paint(++lastId, sourceBitmap, style, size, 'glass');
}

function paint<Output extends 'shared' | 'glass'>(
  id: number,
  sourceBitmap: SharedImage,
  style: ProcessingOptions,
  size: number,
  output: Output,
): Promise<RasterOutputs[Output]> {
  const recipe = { key: `paint-${id}`, step: 'paint', sourceBitmapId: sourceBitmap.id, style, size } as const;
  return pool.run({ sourceBitmap, pixels: size * size, shareAs: id }, recipe, output);
}
