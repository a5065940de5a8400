import { loadPicture } from '@/lib/utils/image/load-picture';
import { createCanvas } from './canvas';

/** The drawing as a PNG of `side` × `side` pixels. */
export async function rasterizeIconSvg(svg: string, side: number, signal?: AbortSignal): Promise<Blob> {
  signal?.throwIfAborted();
  const url = URL.createObjectURL(new Blob([svg], { type: 'image/svg+xml' }));
  const picture = await loadPicture(url, 'The icon’s SVG could not be drawn').finally(() => URL.revokeObjectURL(url));
  signal?.throwIfAborted();
  const context = createCanvas(side, side, { message: 'Canvas unavailable' });
  context.drawImage(picture, 0, 0, side, side);
  const png = await context.canvas.convertToBlob({ type: 'image/png' });
  signal?.throwIfAborted();
  return png;
}
