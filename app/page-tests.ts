import { beforeEach } from 'vitest';

// Runs before each file of page tests. They have no graphics card: dialogs then open ten times as fast.
document.documentElement.setAttribute('data-slow-graphics', '');
// All files share one browser: what one of them leaves there would count for the next.
localStorage.clear();
sessionStorage.clear();
for (const { name } of await cookieStore.getAll()) if (name) await cookieStore.delete(name);

// A busy machine may leave a page no idle moment for many seconds.
const { setTimeout: soon, clearTimeout: forget } = window;
Object.assign(window, { requestIdleCallback: (run: () => void) => soon(run), cancelIdleCallback: forget });

// Presses don't go on with those of the test before.
beforeEach(() => {
  document.body.dispatchEvent(new PointerEvent('pointerdown', { clientX: -99, clientY: -99, bubbles: true }));
});
