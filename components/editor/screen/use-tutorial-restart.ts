import { useCallback, useEffect, useState } from 'react';
import { useTutorial } from '../onboarding/TutorialProvider';
import type { Workspaces } from './use-workspace-mode';

/** Leaves the workspace enough time to render the tutorial's targets. */
const WORKSPACE_DELAY_MS = 500;

/** Returns a function that restarts the tutorial in the workspace that it explains. */
export function useTutorialRestart({ mode, changeMode }: Workspaces): () => void {
  const { startTutorial } = useTutorial();
  const [isRestartPending, setRestartPending] = useState(false);

  useEffect(() => {
    if (!isRestartPending || mode !== 'app-icon') return;
    const timer = setTimeout(() => {
      setRestartPending(false);
      startTutorial();
    }, WORKSPACE_DELAY_MS);
    return () => clearTimeout(timer);
  }, [isRestartPending, mode, startTutorial]);

  return useCallback(() => {
    if (mode === 'app-icon') return startTutorial();
    changeMode('app-icon');
    setRestartPending(true);
  }, [mode, changeMode, startTutorial]);
}
