import { type RefObject, useLayoutEffect, useRef } from 'react';
import type { LibraryMaterialItem } from '@/lib/materials/library-items';
import { getPlace, type Tiles } from './use-tiles';

/** The same for a cloud image and its copy on this device. */
export const getItemKey = ({ id, desktopRemoteId }: LibraryMaterialItem): string => desktopRemoteId || id;

/** Images that come and go elsewhere in the list don't move those in view. Another list begins at its top. */
export function useKeptPlace(
  box: RefObject<HTMLElement | null>,
  listKey: string,
  items: readonly LibraryMaterialItem[],
  { layout, firstVisible }: Tiles,
): void {
  const kept = useRef<{ readonly listKey: string; readonly itemKey: string; readonly offset: number } | null>(null);
  const { columns, pitch } = layout;

  useLayoutEffect(() => {
    const element = box.current;
    if (!element) return;
    const { current } = kept;
    if (current && current.listKey !== listKey) {
      element.scrollTop = 0;
    } else if (current && element.scrollTop > 0) {
      const index = items.findIndex((item) => getItemKey(item) === current.itemKey);
      if (index >= 0) element.scrollTop = getPlace(index, layout).y - current.offset;
    }
  }, [items, listKey, columns, pitch]);

  useLayoutEffect(() => {
    const item = items[firstVisible];
    if (!box.current || !item) return;
    const offset = getPlace(firstVisible, layout).y - box.current.scrollTop;
    kept.current = { listKey, itemKey: getItemKey(item), offset };
  });
}
