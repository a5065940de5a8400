import { loadPicture } from '@/lib/utils/image/load-picture';
import { iconWorkers } from './worker';
import { createCanvas } from './worker/canvas';
import type { StillFormat } from './worker/encode';

/** The drawing as a picture of `side` × `side` pixels. */
export async function rasterizeIconSvg(
  svg: string,
  side: number,
  signal?: AbortSignal,
  format: StillFormat = 'png',
): Promise<Blob> {
  signal?.throwIfAborted();
  const url = URL.createObjectURL(new Blob([svg], { type: 'image/svg+xml' }));
  // Workers know no SVG.
  const drawing = await loadPicture(url, 'The icon’s SVG could not be drawn').finally(() => URL.revokeObjectURL(url));
  signal?.throwIfAborted();
  const context = createCanvas(side, side, { message: 'Canvas unavailable' });
  context.drawImage(drawing, 0, 0, side, side);
  const picture = context.canvas.transferToImageBitmap();
  return iconWorkers.run({ task: 'encode', picture, side, format }, signal, [picture]);
}
