import type { IconSetGroup } from '../groups';

export interface IconSetExportOptions {
  /** The side of an icon at density 1. */
  readonly size: number;
  /** Pixel densities out of 1, 2 and 3, without repetition. */
  readonly scales: readonly number[];
  readonly groups?: readonly IconSetGroup[];
  /** The file format of animated icons. When absent, it is WebP in a WebP export, and APNG in others. */
  readonly animatedFormat?: 'apng' | 'webp';
}

/** Throws for invalid options because both agents and users can supply them. */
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
