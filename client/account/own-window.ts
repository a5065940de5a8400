/** Pages from which people come back, such as a checkout, get a window of their own: what is open here stays. */

const WIDTH = 520;
const HEIGHT = 760;

/** Null when the browser has blocked it, as it does but for a moment after a click. */
export function openOwnWindow(address: string, name: string): Window | null {
  const place = (start: number, outer: number, size: number) => Math.max(0, Math.round(start + (outer - size) / 2));
  const features = [
    `width=${WIDTH}`,
    `height=${HEIGHT}`,
    `left=${place(window.screenX, window.outerWidth, WIDTH)}`,
    `top=${place(window.screenY, window.outerHeight, HEIGHT)}`,
    'resizable=yes',
    'scrollbars=yes',
  ];
  const opened = window.open(address, name, features.join(','));
  opened?.focus();
  return opened;
}
