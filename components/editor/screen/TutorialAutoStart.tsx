import { useEffect, useState } from 'react';
import { shouldShowTutorial } from '@/client/onboarding/tutorial-completion';
import { useUiStore } from '@/stores/ui';
import { useTutorial } from '../onboarding/TutorialProvider';

const DELAY_MS = 500;

/** Starts the tutorial for guests who have just signed in. */
export function TutorialAutoStart({ isSignedIn }: { readonly isSignedIn: boolean }) {
  const { state, startTutorial } = useTutorial();
  const [wasSignedOut, setWasSignedOut] = useState(!isSignedIn);
  if (!isSignedIn && !wasSignedOut) setWasSignedOut(true);
  // Guests can sign in through the browser while the welcome dialog is still open.
  const isFree = useUiStore(({ dialogs }) => !Object.values(dialogs).includes(true));
  const isDue = wasSignedOut && isSignedIn && isFree && !state.isActive && shouldShowTutorial();

  useEffect(() => {
    if (!isDue) return;
    const timer = setTimeout(startTutorial, DELAY_MS);
    return () => clearTimeout(timer);
  }, [isDue, startTutorial]);

  return null;
}
