// Some platforms put an icon together themselves: they want the picture, its background and its silhouette apart.
import { type ImageContent, normalizeProcessingOptionsForPreset } from '../finishing';
import { type IconFormat, normalizeProcessingOptions, type ProcessingOptions } from '../processing-options';
import { renderIconRaster } from '../raster';
import type { SideFilesRequest } from './types';

export interface IconLayers {
  readonly foreground: ImageContent;
  readonly background: ImageContent;
  readonly monochrome: ImageContent;
}

const TRANSPARENT_PIXEL =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAAC0lEQVR42mNgAAIAAAUAAen63NgAAAAASUVORK5CYII=';

export async function renderLayers(
  { presetName, sourceImageDataUrl, processingOptions }: SideFilesRequest,
  size: number,
  format: IconFormat = 'png',
): Promise<IconLayers> {
  const area = { width: size, height: size };
  const [foreground, background] = await Promise.all([
    renderIconRaster(sourceImageDataUrl, area, getForegroundOptions(processingOptions), 1, format),
    renderIconRaster(TRANSPARENT_PIXEL, area, getBackgroundOptions(presetName, processingOptions), 1, format),
  ]);
  return {
    foreground: { raster: foreground, format },
    background: { raster: background, format },
    monochrome: { raster: foreground.silhouette(), format },
  };
}

function getForegroundOptions(options: ProcessingOptions): ProcessingOptions {
  const normalized = normalizeProcessingOptions(options);
  return { ...normalized, backgroundLayers: [], shadow: { ...normalized.shadow, enabled: false } };
}

function getBackgroundOptions(preset: string, options: ProcessingOptions): ProcessingOptions {
  const normalized = normalizeProcessingOptionsForPreset(preset, options);
  return {
    ...normalized,
    liquidGlass: { ...normalized.liquidGlass, enabled: false },
    shadow: { ...normalized.shadow, enabled: false },
  };
}
