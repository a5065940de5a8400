export { rasterFromBlob } from './icon-raster';
export { prepareRendering, renderIconRaster, renderRastersForPreset } from './render';
export type { RenderedSize } from './render-plan';
export type { IconRaster, PixelBounds, QuantizeOptions, RenderedRaster } from './types';
