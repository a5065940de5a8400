// The choices in the export panel, and whether they can be exported.
import { ICON_SET_EXPORTS, type IconSetExportFormat } from '@/lib/icon-set/export/formats';
import { layoutSpriteGrid } from '@/lib/icon-set/export/sprite-layout';

/** The preview's work in progress. */
export type SetPreviewBusy = 'split' | 'vector' | 'export' | null;

export interface ExportedIcons {
  readonly count: number;
  readonly animatedCount: number;
}

export interface ExportChoices extends ExportedIcons {
  readonly format: IconSetExportFormat;
  /** As typed by the user. */
  readonly size: string;
  readonly scales: readonly number[];
}

export const isSizeValid = (size: string): boolean =>
  Number.isInteger(Number(size)) && Number(size) >= 16 && Number(size) <= 1024;

export const hasOnlyAnimations = ({ count, animatedCount }: ExportedIcons): boolean =>
  count > 0 && animatedCount === count;

export function isExportReady({ format, size, scales, count, animatedCount }: ExportChoices): boolean {
  if (!isSizeValid(size) || scales.length === 0) return false;
  const { icons } = ICON_SET_EXPORTS[format];
  return icons === 'all' || animatedCount === (icons === 'animated' ? count : 0);
}

export interface ExportVariant {
  readonly scale: number;
  /** The pixel size of an icon, or that of a sprite's pages and their number. */
  readonly text: string;
}

export function listExportVariants({ format, size, scales, count }: ExportChoices): ExportVariant[] {
  const side = Number(size);
  const largest = Math.max(...scales);
  return scales
    .toSorted((a, b) => a - b)
    .map((scale) => {
      if (format !== 'sprite-png' || count === 0) return { scale, text: `${side * scale} × ${side * scale}` };
      const { width, height, pages } = layoutSpriteGrid(count, side, scale, largest);
      return { scale, text: [width, height, ...(pages > 1 ? [pages] : [])].join(' × ') };
    });
}
