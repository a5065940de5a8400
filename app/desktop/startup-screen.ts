/** The startup screen, which is part of the static page and covers the window until the shell is ready. */
import { useEffect } from 'react';

export const DESKTOP_STARTUP_SCREEN_ID = 'glimbra-desktop-startup-screen';
export const DESKTOP_STARTUP_READY_EVENT = 'glimbra:desktop-startup-ready';
/** Slightly longer than the fade in startup-screen.css. */
const HIDE_DELAY_MS = 260;

let isReady = false;

/** Hides the startup screen. Only the first call has an effect. */
export function signalDesktopStartupReady(): void {
  isReady = true;
  window.dispatchEvent(new Event(DESKTOP_STARTUP_READY_EVENT));
}

export function DesktopStartupScreenDismiss(): null {
  useEffect(() => {
    const screen = document.getElementById(DESKTOP_STARTUP_SCREEN_ID);
    if (!screen) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const hide = () => {
      if (timer) return;
      screen.classList.add('is-hiding');
      timer = setTimeout(() => {
        screen.hidden = true;
        screen.setAttribute('aria-hidden', 'true');
      }, HIDE_DELAY_MS);
    };
    window.addEventListener(DESKTOP_STARTUP_READY_EVENT, hide);
    if (isReady) hide();
    return () => {
      window.removeEventListener(DESKTOP_STARTUP_READY_EVENT, hide);
      clearTimeout(timer);
    };
  }, []);
  return null;
}
