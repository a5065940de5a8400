import { type RefObject, useCallback, useEffect, useRef, useState } from 'react';

/** A user who has scrolled this close to the end wants to follow new content. */
const REACH_PX = 80;

export interface StuckToEnd {
  /** Set while the user has scrolled up. */
  readonly isAway: boolean;
  readonly scrollToEnd: (behavior?: ScrollBehavior) => void;
}

/** Keeps the end of growing content in view, until the user scrolls up. The box has one child, the content. */
export function useStickToEnd(box: RefObject<HTMLElement | null>): StuckToEnd {
  const [isAway, setIsAway] = useState(false);
  const isStuck = useRef(true);

  const scrollToEnd = useCallback(
    (behavior: ScrollBehavior = 'auto') => {
      isStuck.current = true;
      setIsAway(false);
      box.current?.scrollTo({ top: box.current.scrollHeight, behavior });
    },
    [box],
  );

  useEffect(() => {
    const element = box.current;
    if (!element) return;
    let lastTop = element.scrollTop;
    const follow = () => {
      const { scrollTop, scrollHeight, clientHeight } = element;
      const isNear = scrollHeight - clientHeight - scrollTop <= REACH_PX;
      // Growing content also moves the end away, so only scrolling up counts as leaving it.
      if (isNear) isStuck.current = true;
      else if (scrollTop < lastTop) isStuck.current = false;
      lastTop = scrollTop;
      setIsAway(!isStuck.current);
    };
    const stick = () => {
      if (isStuck.current) element.scrollTop = element.scrollHeight;
    };
    const observer = new ResizeObserver(stick);
    observer.observe(element);
    for (const child of element.children) observer.observe(child);
    element.addEventListener('scroll', follow, { passive: true });
    return () => {
      observer.disconnect();
      element.removeEventListener('scroll', follow);
    };
  }, [box]);

  return { isAway, scrollToEnd };
}
