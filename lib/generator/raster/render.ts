// Renders a source in a style as rasters, with the same pixels as the Blob functions of the compositor. Files are only
// encoded on request.
import type { PresetSize } from '../presets/types';
import type { ExportScale, IconFormat, ProcessingOptions } from '../processing-options';
import { getBaseIcon } from './base-icon';
import { createRaster, pool } from './icon-raster';
import { planRenderSteps, runRenderSteps } from './render-plan';
import type { IconRaster, RenderedRaster } from './types';

/** Smaller icons are scaled down from a base icon of this size instead of being painted small. */
const MIN_BASE_ICON_SIZE = 1024;

/** Starts a worker, and so loads its code, ahead of the first image. */
export const prepareRendering = (): void => pool.prepare(1);

/** The icon at `width * scale` by `height * scale` pixels; equal requests share one raster. */
export async function renderIconRaster(
  source: string,
  { width, height }: Pick<PresetSize, 'width' | 'height'>,
  options: ProcessingOptions,
  scale: ExportScale = 1,
  format: IconFormat = 'png',
): Promise<IconRaster> {
  const { enableSharpening } = options.exportOptions;
  const square = await renderSquare(source, Math.min(width, height) * scale, options, format, enableSharpening);
  return width === height ? square : square.centred({ width: width * scale, height: height * scale });
}

/** Renders the icon at `size` pixels a side. `sharpen` only applies when it is scaled down. */
export async function renderSquare(
  source: string,
  size: number,
  options: ProcessingOptions,
  format: IconFormat,
  sharpen: boolean,
): Promise<IconRaster> {
  pool.prepare(1);
  const { image: baseIcon, rasters } = await getBaseIcon(source, options, Math.max(MIN_BASE_ICON_SIZE, size));
  const { id, width } = baseIcon;
  // At the size of the base icon, a WebP still passes through the scaling filter, but isn't sharpened.
  const isUnscaled = width === size && format === 'png';
  const key = isUnscaled ? `${id}` : `${id}:${size}:${sharpen && width !== size}`;
  const cached = rasters.get(key);
  if (cached) return cached;
  const raster = createRaster(
    { width: size, height: size },
    { baseIcon, pixels: size * size },
    isUnscaled
      ? { key, step: 'take', baseIconId: id }
      : { key, step: 'scale', baseIconId: id, size, sharpen: sharpen && width !== size },
  );
  rasters.set(key, raster);
  return raster;
}

/**
 * Renders every size at every scale and format of the style, with the order and progress counts of
 * `generateIconsForPreset`. All steps run in parallel; a step counts as done once its pixels exist.
 */
export async function renderRastersForPreset(
  source: string,
  sizes: readonly PresetSize[],
  options: ProcessingOptions,
  onProgress?: (done: number, total: number) => void,
): Promise<RenderedRaster[]> {
  const steps = planRenderSteps(sizes, options.exportOptions);
  pool.prepare(steps.length);
  return runRenderSteps(steps, onProgress, async ({ size, scale, format }) => {
    const raster = await renderIconRaster(source, size, options, scale, format);
    await raster.ready();
    return { raster };
  });
}
