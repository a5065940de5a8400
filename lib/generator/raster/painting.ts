// Paints icons in workers because painting would block the page.
import type { ProcessingOptions } from '../processing-options';
import { pool } from './icon-raster';
import type { GlassFiles, RasterOutputs, SharedImage } from './recipes';

let lastId = 0;

export async function paintIcon(picture: SharedImage, style: ProcessingOptions, size: number): Promise<SharedImage> {
  const id = ++lastId;
  return { id, ...(await paint(id, picture, style, size, 'shared')) };
}

export function paintGlassFiles(picture: SharedImage, style: ProcessingOptions, size: number): Promise<GlassFiles> {
  return paint(++lastId, picture, style, size, 'glass');
}

function paint<Output extends 'shared' | 'glass'>(
  id: number,
  picture: SharedImage,
  style: ProcessingOptions,
  size: number,
  output: Output,
): Promise<RasterOutputs[Output]> {
  const recipe = { key: `paint-${id}`, step: 'paint', picture: picture.id, style, size } as const;
  return pool.run({ picture, pixels: size * size, shareAs: id }, recipe, output);
}
