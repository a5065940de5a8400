import { createDefaultProcessingOptions, type ProcessingOptions } from '../generator/processing-options';
import type { AgentPreviewState } from './preview-state';

/** Converts the agent's style for the editor and the renderers. The result shares no objects with the state. */
export function agentPreviewStateToProcessingOptions(state: AgentPreviewState): ProcessingOptions {
  const defaults = createDefaultProcessingOptions();
  return {
    ...defaults,
    iconScale: state.iconScale,
    iconAdjustments: {
      ...defaults.iconAdjustments,
      brightness: 100 + state.brightness,
      contrast: 100 + state.contrast,
      saturation: 100 + state.saturation,
      opacity: state.opacity,
    },
    iconShape: state.iconShape,
    iconBorderRadius: state.iconBorderRadius,
    iconRotation: state.rotation,
    iconOffset: { x: state.offsetX, y: state.offsetY },
    liquidGlass: { enabled: state.liquidGlassEnabled, intensity: state.liquidGlassIntensity },
    shadow: {
      ...defaults.shadow,
      enabled: state.shadowEnabled,
      type: state.shadowType,
      blur: state.shadowBlur,
      opacity: state.shadowOpacity,
      offsetX: state.shadowOffsetX,
      offsetY: state.shadowOffsetY,
      color: state.shadowColor,
      angle: state.shadowAngle,
      length: state.shadowLength,
    },
    backgroundLayers: structuredClone(state.backgroundLayers),
  };
}
