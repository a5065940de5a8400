import { toPicture } from '@/lib/utils/image/load-picture';
import type { StillFormat } from './export/formats';
import { resizeSvg } from './svg-document';
import { iconWorkers } from './worker';

export async function rasterizeIconSvg(
  svg: string,
  side: number,
  signal?: AbortSignal,
  format: StillFormat = 'png',
): Promise<Blob> {
  signal?.throwIfAborted();
  const drawing = new Blob([resizeSvg(svg, side)], { type: 'image/svg+xml' });
  const picture = await toPicture(drawing, side).catch((cause) => {
    throw new Error('The icon’s SVG could not be drawn', { cause });
  });
  return iconWorkers.run({ task: 'encode', picture, side, format }, signal);
}
