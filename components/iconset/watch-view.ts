/**
 * Measures now, and then at most once for each picture on the screen: while the area scrolls, and when its size or that
 * of the others changes. Gives what ends it.
 */
export function watchView(measure: () => void, area: Element, ...others: readonly Element[]): () => void {
  let frame = 0;
  const measureSoon = () => {
    frame ||= requestAnimationFrame(() => {
      frame = 0;
      measure();
    });
  };
  measure();
  const observer = new ResizeObserver(measureSoon);
  for (const element of [area, ...others]) observer.observe(element);
  area.addEventListener('scroll', measureSoon, { passive: true });
  return () => {
    cancelAnimationFrame(frame);
    observer.disconnect();
    area.removeEventListener('scroll', measureSoon);
  };
}
