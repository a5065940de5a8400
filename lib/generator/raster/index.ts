export { rasterFromBlob, renderIconRaster, renderRastersForPreset } from './render';
export type { IconRaster, PixelBounds, QuantizeOptions, RenderedRaster } from './types';
