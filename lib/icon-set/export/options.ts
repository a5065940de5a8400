import type { IconSetGroup } from '../groups';

export interface IconSetExportOptions {
  /** The side of an icon at density 1. */
  readonly size: number;
  /** Pixel densities, each once: 1, 2 and 3. */
  readonly scales: readonly number[];
  readonly groups?: readonly IconSetGroup[];
  /** The files of animated icons; APNG when absent. */
  readonly animatedFormat?: 'apng' | 'webp';
}

/** Agents and users alike can bring wrong ones. */
export function validateSetExportOptions({ size, scales, animatedFormat }: IconSetExportOptions): void {
  const isValid =
    (animatedFormat === undefined || animatedFormat === 'apng' || animatedFormat === 'webp') &&
    Number.isInteger(size) &&
    size >= 16 &&
    size <= 1024 &&
    Array.isArray(scales) &&
    scales.length > 0 &&
    scales.every((scale) => [1, 2, 3].includes(scale)) &&
    new Set(scales).size === scales.length;
  if (!isValid) throw new Error('Choose a size from 16 to 1024 px and at least one density');
}
