/** Opens pages that users return from, such as a checkout, in a window of their own, so that this one stays open. */

const WIDTH = 520;
const HEIGHT = 760;

/** Returns null when the browser blocks the window, which it does except right after a click. */
export function openPopupWindow(url: string, name: string): Window | null {
  const center = (start: number, outer: number, size: number) => Math.max(0, Math.round(start + (outer - size) / 2));
  const features = [
    `width=${WIDTH}`,
    `height=${HEIGHT}`,
    `left=${center(window.screenX, window.outerWidth, WIDTH)}`,
    `top=${center(window.screenY, window.outerHeight, HEIGHT)}`,
    'resizable=yes',
    'scrollbars=yes',
  ];
  const opened = window.open(url, name, features.join(','));
  opened?.focus();
  return opened;
}
