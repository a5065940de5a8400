import { type RefObject, useCallback, useEffect, useRef, useState } from 'react';

/** A user who has scrolled this close to the end wants to follow new content. */
const NEAR_END_PX = 80;

export interface StickToEnd {
  /** Set while the user has scrolled up. */
  readonly isScrolledUp: boolean;
  readonly scrollToEnd: (behavior?: ScrollBehavior) => void;
}

/** Keeps the end of growing content in view, until the user scrolls up. The box has one child, the content. */
export function useStickToEnd(box: RefObject<HTMLElement | null>): StickToEnd {
  const [isScrolledUp, setIsScrolledUp] = useState(false);
  const isStuck = useRef(true);

  const scrollToEnd = useCallback(
    (behavior: ScrollBehavior = 'auto') => {
      isStuck.current = true;
      setIsScrolledUp(false);
      box.current?.scrollTo({ top: box.current.scrollHeight, behavior });
    },
    [box],
  );

  useEffect(() => {
    const element = box.current;
    if (!element) return;
    let lastTop = element.scrollTop;
    const onScroll = () => {
      const { scrollTop, scrollHeight, clientHeight } = element;
      const isNear = scrollHeight - clientHeight - scrollTop <= NEAR_END_PX;
      // Growing content also moves the end away, so only scrolling up counts as leaving it.
      if (isNear) isStuck.current = true;
      else if (scrollTop < lastTop) isStuck.current = false;
      lastTop = scrollTop;
      setIsScrolledUp(!isStuck.current);
    };
    const stick = () => {
      if (isStuck.current) element.scrollTop = element.scrollHeight;
    };
    const observer = new ResizeObserver(stick);
    observer.observe(element);
    for (const child of element.children) observer.observe(child);
    element.addEventListener('scroll', onScroll, { passive: true });
    return () => {
      observer.disconnect();
      element.removeEventListener('scroll', onScroll);
    };
  }, [box]);

  return { isScrolledUp, scrollToEnd };
}
