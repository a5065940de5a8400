import { useEffect, useState } from 'react';
import { shouldShowTutorial } from '@/client/onboarding/tutorial-completion';
import { isPageCovered } from '@/client/page/covered';
import { useTutorial } from '../onboarding/TutorialProvider';

const DELAY_MS = 500;

/** Starts the tutorial for guests who have just signed in. */
export function TutorialAutoStart({ isSignedIn }: { readonly isSignedIn: boolean }) {
  const { state, startTutorial } = useTutorial();
  const [wasSignedOut, setWasSignedOut] = useState(!isSignedIn);
  if (!isSignedIn && !wasSignedOut) setWasSignedOut(true);
  const isDue = wasSignedOut && isSignedIn && !state.isActive && shouldShowTutorial();

  useEffect(() => {
    if (!isDue) return;
    const timer = setInterval(() => {
      // Guests can sign in through the browser while a dialog is open, which the tutorial would block.
      if (isPageCovered()) return;
      clearInterval(timer);
      startTutorial();
    }, DELAY_MS);
    return () => clearInterval(timer);
  }, [isDue, startTutorial]);

  return null;
}
