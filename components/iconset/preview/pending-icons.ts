// Placeholders for the icons of a set that aren't ready yet. Their places are known from the start.
import type { IconSetGenerationPlan } from '@/client/iconset/generation-plan';
import { getSheetOffset, type IconSetSheet, isBaseSheet } from '@/client/iconset/sheets';
import type { IconSetCropSheet } from '@/lib/icon-set/crops';
import { getIconSetSheetLength } from '@/lib/icon-set/icon-set-spec';

export interface PendingIcon {
  /** The place in the set. */
  readonly index: number;
  readonly name: string;
  readonly state: 'working' | 'waiting' | 'failed';
  /** Set for the first icon of a sheet, which alone shows the spinner or the warning. */
  readonly isFirst: boolean;
}

export interface PendingIconFacts {
  readonly plan: IconSetGenerationPlan;
  /** The sheets that exist so far. */
  readonly sheets: readonly IconSetSheet[];
  readonly isRunning: boolean;
  readonly hasFailed: boolean;
}

export function listPendingIcons({ plan, sheets, isRunning, hasFailed }: PendingIconFacts): PendingIcon[] {
  const { spec, offset } = plan;
  const start = spec.batch?.offset ?? 0;
  const finished = sheets.filter(isBaseSheet).map((sheet) => {
    const first = getSheetOffset(sheet);
    return { first, end: first + sheet.generationMeta.iconSet.icons.length };
  });
  const end = offset + getIconSetSheetLength(spec, offset);
  return spec.icons.flatMap((name, place) => {
    const index = start + place;
    if (finished.some((sheet) => index >= sheet.first && index < sheet.end)) return [];
    // Icons before `offset` are finished, but haven't reached this page yet.
    const isUpToCurrentSheet = place < end;
    const state = !isUpToCurrentSheet
      ? 'waiting'
      : hasFailed
        ? 'failed'
        : isRunning || plan.jobId
          ? 'working'
          : 'waiting';
    return { index, name, state, isFirst: place === offset };
  });
}

/** Returns placeholders for the icons of new sheets, until the icons have been cut out. */
export const listArrivingIcons = (sheets: readonly IconSetCropSheet[]): PendingIcon[] =>
  sheets.flatMap(({ generationMeta: { iconSet } }) => {
    if (iconSet.replacement) return [];
    const first = iconSet.batch?.offset ?? 0;
    return iconSet.icons.flatMap((name, place): PendingIcon[] => {
      if (iconSet.edits?.[place]?.deleted) return [];
      return [{ index: first + place, name, state: 'working', isFirst: place === 0 }];
    });
  });
