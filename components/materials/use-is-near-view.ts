import { type RefObject, useEffect, useState } from 'react';

const MARGIN = '300px';

/** True from the moment when the element first comes near the visible part of the page. */
export function useIsNearView(element: RefObject<Element | null>, isWatched: boolean): boolean {
  const [isNear, setIsNear] = useState(false);

  useEffect(() => {
    if (!isWatched || isNear || !element.current) return;
    const observer = new IntersectionObserver(
      (entries) => {
        if (entries.some((entry) => entry.isIntersecting)) setIsNear(true);
      },
      // The first margin counts at the window's edge, the second at the edges of lists that scroll.
      { rootMargin: MARGIN, scrollMargin: MARGIN },
    );
    observer.observe(element.current);
    return () => observer.disconnect();
  }, [element, isWatched, isNear]);

  return isNear;
}
