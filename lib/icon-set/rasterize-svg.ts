import { loadPicture } from '@/lib/utils/image/load-picture';
import { resizeSvg } from './svg-document';
import { iconWorkers } from './worker';
import type { StillFormat } from './worker/encode';

/** The drawing as a picture of `side` × `side` pixels. */
export async function rasterizeIconSvg(
  svg: string,
  side: number,
  signal?: AbortSignal,
  format: StillFormat = 'png',
): Promise<Blob> {
  signal?.throwIfAborted();
  const url = URL.createObjectURL(new Blob([resizeSvg(svg, side)], { type: 'image/svg+xml' }));
  // Workers know no SVG. On a canvas the page would stand still while it is drawn, a bitmap is made beside it.
  const drawing = await loadPicture(url, 'The icon’s SVG could not be drawn').finally(() => URL.revokeObjectURL(url));
  const picture = await createImageBitmap(drawing);
  return iconWorkers.run({ task: 'encode', picture, side, format }, signal, [picture]);
}
