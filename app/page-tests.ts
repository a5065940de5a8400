import { beforeEach } from 'vitest';

// Runs before each file of page tests. They have no graphics card: dialogs then open ten times as fast.
document.documentElement.setAttribute('data-slow-graphics', '');
// All files share one browser: what one of them leaves there would count for the next.
localStorage.clear();
sessionStorage.clear();
for (const { name } of await cookieStore.getAll()) if (name) await cookieStore.delete(name);

// Nor do presses go on with those of the test before.
beforeEach(() => {
  document.body.dispatchEvent(new PointerEvent('pointerdown', { clientX: -99, clientY: -99, bubbles: true }));
});
