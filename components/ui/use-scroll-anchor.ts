import { type RefObject, useLayoutEffect, useRef } from 'react';

export interface ShownGrid<Item> {
  /** Identifies the list: when it changes, the grid returns to the top. */
  readonly listKey: string;
  readonly items: readonly Item[];
  readonly getKey: (item: Item) => string;
  readonly columns: number;
  /** Distance from one row to the next. */
  readonly pitch: number;
}

/** Keeps visible items in place when a scrolling grid gains or loses others. Needs `overflow-anchor: none`. */
export function useScrollAnchor<Item>(box: RefObject<HTMLElement | null>, shown: ShownGrid<Item>): void {
  const last = useRef<ShownGrid<Item> | null>(null);
  useLayoutEffect(() => {
    const { current: before } = last;
    last.current = shown;
    const element = box.current;
    if (!element || !before) return;
    if (before.listKey !== shown.listKey) {
      element.scrollTop = 0;
      return;
    }
    const isMoved = before.items !== shown.items || before.pitch !== shown.pitch;
    if (!isMoved || element.scrollTop === 0) return;
    const firstVisible = Math.floor(element.scrollTop / before.pitch) * before.columns;
    // If the first visible item is gone, the next remaining one is used.
    for (const [offset, item] of before.items.slice(firstVisible, firstVisible + 100).entries()) {
      const key = before.getKey(item);
      const index = shown.items.findIndex((candidate) => shown.getKey(candidate) === key);
      if (index < 0) continue;
      const distanceToItem = element.scrollTop - getTop(firstVisible + offset, before);
      element.scrollTop = getTop(index, shown) + distanceToItem;
      return;
    }
  });
}

const getTop = (index: number, { columns, pitch }: Pick<ShownGrid<never>, 'columns' | 'pitch'>) =>
  Math.floor(index / columns) * pitch;
