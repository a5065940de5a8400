export { DEFAULT_LIQUID_GLASS_INTENSITY } from '../processing-options';
export type { LiquidGlassMasks } from './glass-images';
export { createLiquidGlassMasks } from './masks';
export { getLiquidGlassOverlayLayers, type LiquidGlassMaskName, type LiquidGlassOverlayLayer } from './overlay-layers';
