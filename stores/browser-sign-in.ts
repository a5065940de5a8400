/** How far signing in by the browser has come. It lasts for minutes, and outlives the screen on which it began. */
import { create } from 'zustand';

/** While "waiting", the browser is open and the user is busy there, or has closed its page. */
export type BrowserSignInPhase = 'idle' | 'opening' | 'waiting';

export const useBrowserSignInPhase = create<BrowserSignInPhase>()(() => 'idle');
