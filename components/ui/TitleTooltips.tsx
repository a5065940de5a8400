import { useEffect, useState } from 'react';
import { Tooltip } from './Tooltip';

interface Shown {
  readonly text: string;
  readonly box: DOMRect;
}

const DELAY_MS = 500;
/** Within this time after a tooltip was hidden, the next one opens without a delay. */
const SKIP_DELAY_MS = 300;

/**
 * Shows `title` attributes in the same tooltips as everything else. The attribute is removed while the pointer is on
 * its element, so that the browser doesn't show its own. Mounted once, near the root.
 */
export function TitleTooltips() {
  const [shown, setShown] = useState<Shown | null>(null);
  useEffect(() => trackTitles(setShown), []);
  if (!shown) return null;
  const { left, top, width, height } = shown.box;
  return (
    <Tooltip open content={shown.text} onOpenChange={(isOpen) => !isOpen && setShown(null)}>
      <span aria-hidden="true" className="pointer-events-none fixed" style={{ left, top, width, height }} />
    </Tooltip>
  );
}

function trackTitles(show: (shown: Shown | null) => void): () => void {
  let hovered: { readonly element: HTMLElement; readonly title: string } | null = null;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let hiddenAt = 0;
  let isShown = false;

  const hide = () => {
    clearTimeout(timer);
    if (!isShown) return;
    isShown = false;
    hiddenAt = Date.now();
    show(null);
  };
  const leave = () => {
    hide();
    // The element may have got a new title in the meantime.
    if (hovered && !hovered.element.title) hovered.element.title = hovered.title;
    hovered = null;
  };
  const scheduleTooltip = (element: HTMLElement) => {
    const text = element.title;
    hovered = { element, title: text };
    element.title = '';
    const delay = Date.now() - hiddenAt < SKIP_DELAY_MS ? 0 : DELAY_MS;
    timer = setTimeout(() => {
      if (!element.isConnected) return;
      isShown = true;
      show({ text, box: element.getBoundingClientRect() });
    }, delay);
  };
  const move = ({ target }: PointerEvent) => {
    const element = target instanceof Element ? target : null;
    if (hovered && element && hovered.element.contains(element) && !hovered.element.title) return;
    leave();
    const next = element?.closest<HTMLElement>('[title]:not([title=""])');
    if (next) scheduleTooltip(next);
  };

  const listeners = new AbortController();
  const { signal } = listeners;
  document.addEventListener('pointerover', move, { signal });
  document.documentElement.addEventListener('pointerleave', leave, { signal });
  for (const type of ['pointerdown', 'keydown', 'scroll']) {
    document.addEventListener(type, hide, { signal, capture: true });
  }
  return () => {
    leave();
    listeners.abort();
  };
}
