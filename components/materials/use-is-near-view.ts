import { type RefObject, useEffect, useState } from 'react';

const MARGIN = '300px';

/** Becomes true when the element first comes near the viewport, and stays true. */
export function useIsNearView(element: RefObject<Element | null>, isWatched: boolean): boolean {
  const [isNear, setIsNear] = useState(false);

  useEffect(() => {
    if (!isWatched || isNear || !element.current) return;
    const observer = new IntersectionObserver(
      (entries) => {
        if (entries.some((entry) => entry.isIntersecting)) setIsNear(true);
      },
      // `rootMargin` extends the window's edges, `scrollMargin` those of scrolling lists inside it.
      { rootMargin: MARGIN, scrollMargin: MARGIN },
    );
    observer.observe(element.current);
    return () => observer.disconnect();
  }, [element, isWatched, isNear]);

  return isNear;
}
