// Reports events of the page's window, and disables behaviour that only makes sense in a browser.
import type { PageSocket } from './socket.page';

export function reportWindow(socket: PageSocket): void {
  addEventListener('focus', () => socket.send({ kind: 'focused' }));
  addEventListener('resize', () => socket.send({ kind: 'window-changed' }));
  document.addEventListener('visibilitychange', () => socket.send({ kind: 'window-changed' }));

  // The mouse's back and forward buttons would leave the page, and lose unsaved work.
  addEventListener('mouseup', (event) => {
    if (event.button > 2) event.preventDefault();
  });

  // Zooming with Ctrl and the wheel or with two fingers would push the icon out of the window.
  addEventListener('wheel', (event) => event.ctrlKey && event.preventDefault(), { passive: false });
  addEventListener('DOMContentLoaded', () => {
    document.documentElement.style.touchAction = 'pan-x pan-y';
  });

  // A file dropped outside a drop zone would replace the page.
  addEventListener('dragover', (event) => {
    if (event.defaultPrevented) return;
    event.preventDefault();
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'none';
  });
  addEventListener('drop', (event) => event.preventDefault());
}
