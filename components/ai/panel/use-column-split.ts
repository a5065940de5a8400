import { type PointerEvent, type RefObject, useLayoutEffect } from 'react';
import { usePointerDrag } from '@/components/ui';
import { useGeneratorStore } from '@/stores/generator';
import { clampColumnWidth, fitColumnWidth, hasTwoColumns } from './dock-layout';
import { useShownWidth } from './use-shown-width';

/** How the dock's width is shared between inputs and results. */
export function useColumnSplit(dock: RefObject<HTMLElement | null>) {
  const columnWidth = useGeneratorStore((state) => state.leftColumnWidth);
  const isCollapsed = useGeneratorStore((state) => state.isCollapsed);
  const setColumnWidth = useGeneratorStore((state) => state.setLeftColumnWidth);
  const width = useShownWidth(dock);
  const followPointer = usePointerDrag();
  useLayoutEffect(() => {
    if (!isCollapsed) setColumnWidth((current) => fitColumnWidth(current, width));
  }, [width, isCollapsed, setColumnWidth]);

  const startDrag = (press: PointerEvent) =>
    followPointer(press, ({ clientX }) => setColumnWidth(clampColumnWidth(columnWidth + clientX - press.clientX)));

  return { columnWidth, isSplit: hasTwoColumns(width), startDrag };
}
