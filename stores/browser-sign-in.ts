/** The progress of a sign-in in the browser. It can take minutes, and outlasts the screen that started it. */
import { create } from 'zustand';

/** "waiting" means that the browser has opened. The user may be signing in there, or may have closed the page. */
export type BrowserSignInPhase = 'idle' | 'opening' | 'waiting';

export const useBrowserSignInPhase = create<BrowserSignInPhase>()(() => 'idle');
