import { type RefObject, useLayoutEffect, useRef } from 'react';
import type { LibraryMaterialItem } from '@/lib/materials/library-items';
import { getPlace, type TileLayout } from './use-tiles';

/** The same for a cloud image and its copy on this device. */
export const getItemKey = ({ id, desktopRemoteId }: LibraryMaterialItem): string => desktopRemoteId || id;

interface ShownList {
  /** Another one means another list, which begins at its top. */
  readonly listKey: string;
  readonly items: readonly LibraryMaterialItem[];
  readonly layout: TileLayout;
}

/** Images that come and go elsewhere in the list don't move those in view. */
export function useKeptPlace(box: RefObject<HTMLElement | null>, { listKey, items, layout }: ShownList): void {
  const last = useRef<ShownList | null>(null);
  useLayoutEffect(() => {
    const { current: before } = last;
    last.current = { listKey, items, layout };
    const element = box.current;
    if (!element || !before) return;
    if (before.listKey !== listKey) {
      element.scrollTop = 0;
      return;
    }
    const isMoved = before.items !== items || before.layout.pitch !== layout.pitch;
    if (!isMoved || element.scrollTop === 0) return;
    const firstVisible = Math.floor(element.scrollTop / before.layout.pitch) * before.layout.columns;
    // When that one is gone, the next that is still there.
    for (const item of before.items.slice(firstVisible, firstVisible + 100)) {
      const key = getItemKey(item);
      const index = items.findIndex((other) => getItemKey(other) === key);
      if (index < 0) continue;
      const offset = getPlace(before.items.indexOf(item), before.layout).y - element.scrollTop;
      element.scrollTop = getPlace(index, layout).y - offset;
      return;
    }
  });
}
