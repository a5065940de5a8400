import { StrictMode } from 'react';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { DESKTOP_STARTUP_SCREEN_ID, DesktopStartupScreenDismiss, signalDesktopStartupReady } from './startup-screen';

function coverWindow(): HTMLElement {
  const screen = document.createElement('div');
  screen.id = DESKTOP_STARTUP_SCREEN_ID;
  document.body.replaceChildren(screen);
  return screen;
}

const dismiss = () => render(<DesktopStartupScreenDismiss />, { wrapper: StrictMode });

test('the startup screen stays until the shell is ready, and fades at once if the shell is already ready', async () => {
  const screen = coverWindow();
  await dismiss();
  expect(screen.className).toBe('');
  signalDesktopStartupReady();
  expect(screen.className).toBe('is-hiding');
  expect(screen.hidden).toBe(false);
  await vi.waitFor(() => expect(screen.hidden).toBe(true));
  expect(screen.ariaHidden).toBe('true');

  const next = coverWindow();
  await dismiss();
  expect(next.className).toBe('is-hiding');
  await vi.waitFor(() => expect(next.hidden).toBe(true));
});
