/** What the export panel offers, and when its choices can be carried out. */
import { ICON_SET_EXPORTS, type IconSetExportFormat } from '@/lib/icon-set/export/formats';
import { layoutSpriteGrid } from '@/lib/icon-set/export/sprite-layout';

/** What the preview is doing. */
export type SetPreviewBusy = 'split' | 'vector' | 'export' | null;

/** The chosen icons. */
export interface ExportedIcons {
  readonly count: number;
  readonly animatedCount: number;
}

export interface ExportChoices extends ExportedIcons {
  readonly format: IconSetExportFormat;
  /** As it was typed. */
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
  /** In pixels: of an icon, or of a sprite's pages and their number. */
  readonly text: string;
}

export function listExportVariants({ format, size, scales, count }: ExportChoices): ExportVariant[] {
  const side = Number(size);
  const largest = Math.max(...scales);
  return scales
    .toSorted((one, other) => one - other)
    .map((scale) => {
      if (format !== 'sprite-png' || count === 0) return { scale, text: `${side * scale} × ${side * scale}` };
      const { width, height, pages } = layoutSpriteGrid(count, side, scale, largest);
      return { scale, text: [width, height, ...(pages > 1 ? [pages] : [])].join(' × ') };
    });
}
