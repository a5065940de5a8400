import { type RefObject, useState } from 'react';
import { useClientSize } from '@/components/ui';

/** The width of an element while it was last shown: behind another tab or workspace, it has none. 0 at first. */
export function useShownWidth(element: RefObject<HTMLElement | null>): number {
  const { width } = useClientSize(element);
  const [shownWidth, setShownWidth] = useState(width);
  if (width > 0 && width !== shownWidth) setShownWidth(width);
  return shownWidth;
}
