import { type RefObject, useEffect, useRef, useState } from 'react';
import type { IconSetViewSettings, IconSetWorkspaceMemory } from '@/client/iconset/workspace-memory';
import type { IconSetCrop } from '@/lib/icon-set/crops';
import type { IconSelection } from './selection';

type ViewChoices = Omit<IconSetViewSettings, 'selected' | 'allSelected' | 'scrollTop'>;

const DEFAULTS: ViewChoices = {
  sheet: false,
  vector: false,
  format: 'png',
  animatedFormat: 'apng',
  size: '24',
  scales: [1, 2, 3],
};

/** How the set is looked at, as it was left when this owner last showed it. */
export function useViewSettings(memory: IconSetWorkspaceMemory | undefined, materialId: string) {
  const [before] = useState(() => memory?.settings.get(materialId));
  const [view, setView] = useState<ViewChoices>(() => {
    const { sheet, vector, format, animatedFormat, size, scales } = before ?? DEFAULTS;
    return { sheet, vector, format, animatedFormat, size, scales };
  });
  const changeView = (part: Partial<ViewChoices>) => setView((last) => ({ ...last, ...part }));
  return { before, view, changeView };
}

export interface KeptView {
  readonly view: ViewChoices;
  readonly selected: IconSelection | null;
  readonly areAllSelected: boolean;
  readonly hasLoaded: boolean;
  readonly before: IconSetViewSettings | undefined;
}

/** Writes down what the preview shows, and goes back to the place where it was left once the icons are there. */
export function useKeptView(
  memory: IconSetWorkspaceMemory | undefined,
  materialId: string,
  scrollArea: RefObject<HTMLElement | null>,
  { view, selected, areAllSelected, hasLoaded, before }: KeptView,
) {
  const scrollTop = useRef(before?.scrollTop ?? 0);
  useEffect(() => {
    memory?.settings.set(materialId, {
      ...view,
      selected: hasLoaded && selected ? [...selected] : before?.selected,
      allSelected: hasLoaded ? areAllSelected : before?.allSelected,
      scrollTop: scrollTop.current,
    });
  }, [memory, materialId, view, selected, areAllSelected, hasLoaded, before]);
  useEffect(() => {
    if (!hasLoaded) return;
    const frame = requestAnimationFrame(() => scrollArea.current?.scrollTo({ top: scrollTop.current }));
    return () => cancelAnimationFrame(frame);
  }, [hasLoaded, scrollArea]);

  return () => {
    // Before that, there is nothing to scroll.
    if (!hasLoaded) return;
    scrollTop.current = scrollArea.current?.scrollTop ?? 0;
    const kept = memory?.settings.get(materialId);
    if (kept) memory?.settings.set(materialId, { ...kept, scrollTop: scrollTop.current });
  };
}

/** What arrives is chosen while all others are. */
export function chooseArrived(
  selected: IconSelection | null,
  areAllSelected: boolean,
  icons: readonly IconSetCrop[],
): IconSelection | null {
  if (selected && !areAllSelected) return selected;
  return new Set([...(selected ?? []), ...icons.map(({ index }) => index)]);
}
