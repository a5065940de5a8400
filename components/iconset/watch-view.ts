/** Measures now, and at most once per frame when `area` scrolls or an element resizes. Returns a function to stop. */
export function watchView(measure: () => void, area: Element, ...others: readonly Element[]): () => void {
  let frame = 0;
  const scheduleMeasure = () => {
    frame ||= requestAnimationFrame(() => {
      frame = 0;
      measure();
    });
  };
  measure();
  const observer = new ResizeObserver(scheduleMeasure);
  for (const element of [area, ...others]) observer.observe(element);
  area.addEventListener('scroll', scheduleMeasure, { passive: true });
  return () => {
    cancelAnimationFrame(frame);
    observer.disconnect();
    area.removeEventListener('scroll', scheduleMeasure);
  };
}
