/** For parts of this area that are on their way. */
import type { ReactNode } from 'react';

export function TutorialProvider({ children }: { readonly children: ReactNode }) {
  return children;
}

export function TutorialOverlay() {
  return null;
}

const INACTIVE = { state: { isActive: false }, startTutorial: () => {} };

export const useTutorial = () => INACTIVE;
