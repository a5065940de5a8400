// Reports what happens to the page's window, and takes away what only a browser's window needs.
import type { PageSocket } from './socket.page';

const TEXT_FIELDS = 'input, textarea, [contenteditable]:not([contenteditable="false"])';

export function reportWindow(socket: PageSocket): void {
  addEventListener('focus', () => socket.send({ kind: 'focused' }));
  addEventListener('resize', () => socket.send({ kind: 'window-changed' }));
  document.addEventListener('visibilitychange', () => socket.send({ kind: 'window-changed' }));

  // The browser's own menu is of use only where there is text to cut and paste.
  addEventListener('contextmenu', (event) => {
    if (!(event.target instanceof Element && event.target.closest(TEXT_FIELDS))) event.preventDefault();
  });

  // The mouse's back and forward buttons would leave the page, and with it what isn't saved.
  addEventListener('mouseup', (event) => {
    if (event.button > 2) event.preventDefault();
  });

  // A file that is dropped beside the places for it would replace the page.
  addEventListener('dragover', (event) => {
    if (event.defaultPrevented) return;
    event.preventDefault();
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'none';
  });
  addEventListener('drop', (event) => event.preventDefault());
}
