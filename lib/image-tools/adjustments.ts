/** Whole percent, 0 to 200. */
export interface BasicEditAdjustments {
  readonly brightness: number;
  readonly contrast: number;
  readonly saturation: number;
}

export const NO_ADJUSTMENTS: BasicEditAdjustments = { brightness: 100, contrast: 100, saturation: 100 };

export function isAdjusted({ brightness, contrast, saturation }: BasicEditAdjustments): boolean {
  return brightness !== 100 || contrast !== 100 || saturation !== 100;
}

/** Writes the adjusted colours of `source` to `target`, which may be the same array. Alpha is kept. */
export function applyBasicAdjustments(
  source: Uint8ClampedArray,
  { brightness, contrast, saturation }: BasicEditAdjustments,
  target = source,
): void {
  const [b, c, s] = [brightness / 100, contrast / 100, saturation / 100];
  // Brightness and contrast treat each channel on its own, so they are computed once for each of its 256 values.
  const levels = Float64Array.from({ length: 256 }, (_, level) => c * (level * b) + 128 * (1 - c));
  for (let offset = 0; offset < source.length; offset += 4) {
    const red = levels[source[offset] ?? 0] ?? 0;
    const green = levels[source[offset + 1] ?? 0] ?? 0;
    const blue = levels[source[offset + 2] ?? 0] ?? 0;
    const luminance = 0.2989 * red + 0.587 * green + 0.114 * blue;
    target[offset] = luminance + s * (red - luminance);
    target[offset + 1] = luminance + s * (green - luminance);
    target[offset + 2] = luminance + s * (blue - luminance);
    target[offset + 3] = source[offset + 3] ?? 0;
  }
}
