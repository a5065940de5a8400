import type { IconSetCrop } from '../crops';
import { rasterizeIconSvg } from '../rasterize-svg';
import { iconWorkers } from '../worker';
import type { StillFormat } from './formats';

export type IconSetFileFormat = StillFormat | 'apng';

export function renderIconSetCropPng(crop: IconSetCrop, side: number, signal?: AbortSignal): Promise<Blob> {
  return encodeStill(crop, side, 'png', signal);
}

/** Encodes the icon at `side` × `side` pixels, with all its frames if it is animated. */
export function encodeIconSetImage(
  crop: IconSetCrop,
  side: number,
  format: IconSetFileFormat,
  signal?: AbortSignal,
): Promise<Blob> {
  if (crop.animation) {
    const { frames } = crop.animation;
    return iconWorkers.run({ task: 'animate', frames, side, format: format === 'webp' ? 'webp' : 'apng' }, signal);
  }
  return encodeStill(crop, side, format === 'apng' ? 'png' : format, signal);
}

async function encodeStill(
  { png, size, svg, nativeSvg }: IconSetCrop,
  side: number,
  format: StillFormat,
  signal: AbortSignal | undefined,
): Promise<Blob> {
  signal?.throwIfAborted();
  if (nativeSvg && svg) return rasterizeIconSvg(svg, side, signal, format);
  if (side === size && format === 'png') return png;
  return iconWorkers.run({ task: 'encode', image: png, side, format }, signal);
}
