export { DEFAULT_LIQUID_GLASS_INTENSITY } from '../processing-options';
export { createLiquidGlassMasks, type LiquidGlassMasks } from './masks';
export { getLiquidGlassOverlayLayers, type LiquidGlassMaskName, type LiquidGlassOverlayLayer } from './overlay-layers';
