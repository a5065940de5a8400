import { toRasterImage } from '@/lib/utils/image/prepare-image';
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
  const file = new Blob([resizeSvg(svg, side)], { type: 'image/svg+xml' });
  const image = await toRasterImage(file, side).catch((cause) => {
    throw new Error('Failed to draw the icon’s SVG', { cause });
  });
  return iconWorkers.run({ task: 'encode', image, side, format }, signal);
}
