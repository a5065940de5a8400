// The fast road from a source and a style to images: the same pixels as the Blob functions of the compositor, without
// encoding anything that nobody asked for.

import type { PresetSize } from '../presets/types';
import type { ExportScale, IconFormat, ProcessingOptions } from '../processing-options';
import type { IconRaster, RenderedRaster } from './types';

/** The icon at `width * scale` by `height * scale` pixels; equal requests share one raster. */
export function renderIconRaster(
  _source: string,
  _size: Pick<PresetSize, 'width' | 'height'>,
  _options: ProcessingOptions,
  _scale: ExportScale = 1,
  _format: IconFormat = 'png',
): Promise<IconRaster> {
  return Promise.reject(new Error('Rendering is not built yet'));
}

/**
 * Every size at every scale and format of the style, in the order and with the progress counts of
 * `generateIconsForPreset`. All are rendered side by side; a step counts as done when its pixels are there.
 */
export function renderRastersForPreset(
  _source: string,
  _sizes: readonly PresetSize[],
  _options: ProcessingOptions,
  _onProgress?: (done: number, total: number) => void,
): Promise<RenderedRaster[]> {
  return Promise.reject(new Error('Rendering is not built yet'));
}

/**
 * The raster of an encoded image, for functions that are handed Blobs. A Blob that a living raster made leads back to
 * that raster without decoding. Rejects when the Blob is no image.
 */
export function rasterFromBlob(_blob: Blob): Promise<IconRaster> {
  return Promise.reject(new Error('Rendering is not built yet'));
}
