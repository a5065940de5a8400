import { type RefObject, useState } from 'react';
import { useClientSize } from '@/components/ui';

/** Returns the last width above 0, because elements have none while another tab or workspace hides them. 0 at first. */
export function useShownWidth(element: RefObject<HTMLElement | null>): number {
  const { width } = useClientSize(element);
  const [shownWidth, setShownWidth] = useState(width);
  if (width > 0 && width !== shownWidth) setShownWidth(width);
  return shownWidth;
}
