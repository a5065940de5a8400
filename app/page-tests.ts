import { beforeEach } from 'vitest';

// Runs before each file of page tests. Without a graphics card, dialogs open ten times as fast with this attribute.
document.documentElement.setAttribute('data-slow-graphics', '');
// All files share one browser, so data stored by one of them would affect the next.
localStorage.clear();
sessionStorage.clear();
for (const { name } of await cookieStore.getAll()) if (name) await cookieStore.delete(name);

// On a busy machine, a page may not become idle for many seconds.
const { setTimeout: originalSetTimeout, clearTimeout: originalClearTimeout } = window;
Object.assign(window, {
  requestIdleCallback: (callback: () => void) => originalSetTimeout(callback),
  cancelIdleCallback: originalClearTimeout,
});

// A press elsewhere, so that the first click of a test doesn't count as a repetition of the previous test's last one.
beforeEach(() => {
  document.body.dispatchEvent(new PointerEvent('pointerdown', { clientX: -99, clientY: -99, bubbles: true }));
});
