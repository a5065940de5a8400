// Renders an icon's image, background and silhouette separately, for platforms that compose the icon themselves.
import { getLauncherBackground, getLauncherClips, type ImageContent } from '../finishing';
import type { PresetSize } from '../presets/types';
import {
  type ExportScale,
  type IconFormat,
  normalizeProcessingOptions,
  type ProcessingOptions,
} from '../processing-options';
import { type IconRaster, renderIconRaster } from '../raster';
import type { SideFilesRequest } from './types';

export interface IconLayers {
  readonly foreground: ImageContent;
  readonly background: ImageContent;
  readonly monochrome: ImageContent;
}

/** Launchers show the middle 72 of 108 units, and move the layers behind their mask. */
const VISIBLE_IN_LAUNCHER = 2 / 3;
/** The share of a maskable icon that no browser crops. */
const VISIBLE_IN_BROWSER = 0.8;

const TRANSPARENT_PIXEL =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAAC0lEQVR42mNgAAIAAAUAAen63NgAAAAASUVORK5CYII=';

export async function renderLayers(
  { sourceImageDataUrl, processingOptions }: SideFilesRequest,
  size: number,
  format: IconFormat = 'png',
): Promise<IconLayers> {
  const [icon, background] = await Promise.all([
    renderIcon(sourceImageDataUrl, size, processingOptions, VISIBLE_IN_LAUNCHER, 1, format),
    renderBackground(size, processingOptions, VISIBLE_IN_LAUNCHER, 1, format),
  ]);
  const foreground = icon.centred(background);
  return {
    foreground: { raster: foreground, format },
    background: { raster: background, format },
    monochrome: { raster: foreground.silhouette(), format },
  };
}

/** Renders the icon over its background as a single image. */
export async function renderMaskableIcon(
  source: string,
  { width }: Pick<PresetSize, 'width'>,
  options: ProcessingOptions,
  scale: ExportScale,
): Promise<IconRaster> {
  const render = (style: ProcessingOptions) => renderIcon(source, width, style, VISIBLE_IN_BROWSER, scale);
  const [icon, background] = await Promise.all([
    render(options),
    renderBackground(width, options, VISIBLE_IN_BROWSER, scale),
  ]);
  // Some browsers show more than the guaranteed share, so that an opaque image would appear framed.
  const extended = icon.extended(background);
  const { liquidGlass } = normalizeProcessingOptions(options);
  const fillsFile = liquidGlass.enabled && (await extended.alphaBounds())?.width === background.width;
  if (!fillsFile) return extended.over(await background.toPng());
  // Rendered without glass because its rim would mark the original edge of the extended image.
  const flat = await render({ ...options, liquidGlass: { ...liquidGlass, enabled: false } });
  return flat.extended(background).over(await background.toPng());
}

/** Renders the icon as large as the visible part of the file. */
function renderIcon(
  source: string,
  size: number,
  options: ProcessingOptions,
  visible: number,
  scale: ExportScale,
  format?: IconFormat,
): Promise<IconRaster> {
  const normalized = normalizeProcessingOptions(options);
  const style = {
    ...normalized,
    backgroundLayers: getLauncherClips(options),
    shadow: { ...normalized.shadow, enabled: false },
  };
  // Even, so that the margins on both sides are whole pixels.
  const side = 2 * Math.round((size * visible) / 2);
  return renderIconRaster(source, { width: side, height: side }, style, scale, format);
}

function renderBackground(
  size: number,
  options: ProcessingOptions,
  visible: number,
  scale: ExportScale,
  format?: IconFormat,
): Promise<IconRaster> {
  const normalized = normalizeProcessingOptions(options);
  const style = {
    ...normalized,
    backgroundLayers: getLauncherBackground(options, visible),
    liquidGlass: { ...normalized.liquidGlass, enabled: false },
    shadow: { ...normalized.shadow, enabled: false },
  };
  return renderIconRaster(TRANSPARENT_PIXEL, { width: size, height: size }, style, scale, format);
}
