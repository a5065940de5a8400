// Colour adjustments and opacity of the source image. Host and pages share this module.

/** Each field is a percentage; 100 leaves the image as it is. */
export interface IconAdjustments {
  /** 0..200 */
  readonly brightness: number;
  /** 0..200 */
  readonly contrast: number;
  /** 0..200 */
  readonly saturation: number;
  /** 0..100 */
  readonly opacity: number;
}

export function normalizeIconAdjustments(adjustments?: Partial<IconAdjustments> | null): IconAdjustments {
  return {
    brightness: clamp(adjustments?.brightness ?? 100, 200),
    contrast: clamp(adjustments?.contrast ?? 100, 200),
    saturation: clamp(adjustments?.saturation ?? 100, 200),
    opacity: clamp(adjustments?.opacity ?? 100, 100),
  };
}

/** The filter text for CSS and for canvases. Opacity is not part of it. */
export function getIconAdjustmentsFilter(adjustments?: Partial<IconAdjustments> | null): string {
  const { brightness, contrast, saturation } = normalizeIconAdjustments(adjustments);
  return `brightness(${brightness}%) contrast(${contrast}%) saturate(${saturation}%)`;
}

/** The opacity as a fraction, 0..1. */
export function getIconAdjustmentsOpacity(adjustments?: Partial<IconAdjustments> | null): number {
  return normalizeIconAdjustments(adjustments).opacity / 100;
}

function clamp(value: number, max: number): number {
  return Math.min(max, Math.max(0, value));
}
