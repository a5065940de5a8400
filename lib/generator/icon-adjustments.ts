// Colour adjustments and opacity of the source image. Host and pages share this module.

/** Each field is a percentage; 100 leaves the image as it is. */
export interface IconAdjustments {
  readonly brightness: number;
  readonly contrast: number;
  readonly saturation: number;
  readonly opacity: number;
}

export const ICON_ADJUSTMENT_RANGES = {
  brightness: { min: 0, max: 200 },
  contrast: { min: 0, max: 200 },
  saturation: { min: 0, max: 200 },
  opacity: { min: 0, max: 100 },
} as const satisfies Record<keyof IconAdjustments, { min: number; max: number }>;

export function normalizeIconAdjustments(adjustments?: Partial<IconAdjustments> | null): IconAdjustments {
  const read = (field: keyof IconAdjustments) => {
    const { min, max } = ICON_ADJUSTMENT_RANGES[field];
    const value = adjustments?.[field];
    return Math.min(max, Math.max(min, Number.isFinite(value) ? Number(value) : 100));
  };
  return {
    brightness: read('brightness'),
    contrast: read('contrast'),
    saturation: read('saturation'),
    opacity: read('opacity'),
  };
}

/** The filter for CSS and canvases. It doesn't include the opacity. */
export function getIconAdjustmentsFilter(adjustments?: Partial<IconAdjustments> | null): string {
  const { brightness, contrast, saturation } = normalizeIconAdjustments(adjustments);
  return `brightness(${brightness}%) contrast(${contrast}%) saturate(${saturation}%)`;
}

/** The opacity as a fraction, 0..1. */
export function getIconAdjustmentsOpacity(adjustments?: Partial<IconAdjustments> | null): number {
  return normalizeIconAdjustments(adjustments).opacity / 100;
}
