import { type CSSProperties, useCallback, useLayoutEffect, useRef, useState } from 'react';

const FADE_PX = 28;

/**
 * Fades out the edges of a list where it can be scrolled further. The list is measured again when `content` changes.
 */
export function useFadedEdges(content: unknown) {
  const ref = useRef<HTMLUListElement>(null);
  const [hidden, setHidden] = useState({ top: false, bottom: false });
  const measure = useCallback(() => {
    const list = ref.current;
    if (!list) return;
    const top = list.scrollTop > 1;
    const bottom = list.scrollHeight - list.scrollTop - list.clientHeight > 1;
    setHidden((before) => (before.top === top && before.bottom === bottom ? before : { top, bottom }));
  }, []);
  useLayoutEffect(measure, [measure, content]);

  const [start, end] = [hidden.top ? FADE_PX : 0, hidden.bottom ? FADE_PX : 0];
  const mask = `linear-gradient(transparent, #000 ${start}px, #000 calc(100% - ${end}px), transparent)`;
  const style: CSSProperties = start + end > 0 ? { maskImage: mask } : {};
  return { ref, style, onScroll: measure };
}
