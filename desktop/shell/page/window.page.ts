// Reports what happens to the page's window, and takes away what only a browser's window needs.
import type { PageSocket } from './socket.page';

export function reportWindow(socket: PageSocket): void {
  addEventListener('focus', () => socket.send({ kind: 'focused' }));
  addEventListener('resize', () => socket.send({ kind: 'window-changed' }));
  document.addEventListener('visibilitychange', () => socket.send({ kind: 'window-changed' }));

  // The mouse's back and forward buttons would leave the page, and with it what isn't saved.
  addEventListener('mouseup', (event) => {
    if (event.button > 2) event.preventDefault();
  });

  // Ctrl and the wheel, or two fingers, would enlarge the whole page, and push the icon out of the window.
  addEventListener('wheel', (event) => event.ctrlKey && event.preventDefault(), { passive: false });
  addEventListener('DOMContentLoaded', () => {
    document.documentElement.style.touchAction = 'pan-x pan-y';
  });

  // A file that is dropped beside the places for it would replace the page.
  addEventListener('dragover', (event) => {
    if (event.defaultPrevented) return;
    event.preventDefault();
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'none';
  });
  addEventListener('drop', (event) => event.preventDefault());
}
