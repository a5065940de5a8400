import { createContext, type ReactNode, useCallback, useContext, useEffect, useMemo, useRef, useState } from 'react';
import {
  readCloudCompletedVersion,
  readCompletedVersion,
  resetCloudCompletion,
  resetTutorialState,
  saveCloudCompletion,
  saveTutorialCompletion,
  TUTORIAL_VERSION,
} from '@/client/onboarding/tutorial-completion';
import { getSessionUserId, useIsSessionLoading, useIsSignedIn, useSessionStore } from '@/stores/session';
import { findTarget, isStepAvailable, TUTORIAL_STEPS, type TutorialStep } from './tutorial-steps';

const RESTART_DELAY_MS = 50;

export interface TutorialState {
  readonly isActive: boolean;
  /** Index into `TUTORIAL_STEPS`. */
  readonly currentStepIndex: number;
  readonly completedVersion: number | null;
  readonly hasSkipped: boolean;
}

export interface TutorialContextValue {
  readonly state: TutorialState;
  readonly currentStep: TutorialStep | null;
  /** The number of steps that were available when the tutorial started. */
  readonly totalSteps: number;
  /** Starts at 1. */
  readonly visualStepNumber: number;
  /** Starts the tutorial even if the user has already completed it. */
  readonly startTutorial: () => void;
  /** Completes the tutorial after the last step. */
  readonly nextStep: () => void;
  readonly prevStep: () => void;
  readonly skipTutorial: () => void;
  readonly completeTutorial: () => void;
  readonly restartTutorial: () => void;
  readonly isStepActive: (id: string) => boolean;
  readonly getTargetRect: () => DOMRect | null;
}

const TutorialContext = createContext<TutorialContextValue | null>(null);

export function useTutorial(): TutorialContextValue {
  const value = useContext(TutorialContext);
  if (!value) throw new Error('useTutorial must be used within TutorialProvider');
  return value;
}

const isSignedIn = () => useSessionStore.getState().session !== null;

function markCompleted(): void {
  saveTutorialCompletion();
  if (isSignedIn()) void saveCloudCompletion();
}

const COMPLETED = { isActive: false, completedVersion: TUTORIAL_VERSION } as const;

/** Runs the tutorial for the editor in `children`. */
export function TutorialProvider({ children }: { readonly children: ReactNode }) {
  const [state, setState] = useState<TutorialState>(() => ({
    isActive: false,
    currentStepIndex: 0,
    completedVersion: readCompletedVersion(),
    hasSkipped: false,
  }));
  const [activeSteps, setActiveSteps] = useState<readonly number[]>([]);
  const change = useCallback((fields: Partial<TutorialState>) => setState((old) => ({ ...old, ...fields })), []);
  useCloudCompletion(change);

  const restartTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(restartTimer.current), []);

  const completeTutorial = useCallback(() => {
    markCompleted();
    change(COMPLETED);
  }, [change]);

  const startTutorial = useCallback(() => {
    const available = TUTORIAL_STEPS.flatMap((step, index) => (isStepAvailable(step) ? [index] : []));
    const [first] = available;
    if (first === undefined) return markCompleted();
    setActiveSteps(available);
    change({ isActive: true, currentStepIndex: first, hasSkipped: false });
  }, [change]);

  const restartTutorial = useCallback(() => {
    resetTutorialState();
    if (isSignedIn()) void resetCloudCompletion();
    change({ completedVersion: null });
    clearTimeout(restartTimer.current);
    restartTimer.current = setTimeout(startTutorial, RESTART_DELAY_MS);
  }, [change, startTutorial]);

  const skipTutorial = useCallback(() => {
    markCompleted();
    change({ ...COMPLETED, hasSkipped: true });
  }, [change]);

  const value = useMemo((): TutorialContextValue => {
    const { isActive, currentStepIndex } = state;
    const currentStep = (isActive && TUTORIAL_STEPS[currentStepIndex]) || null;
    return {
      state,
      currentStep,
      totalSteps: activeSteps.length,
      visualStepNumber: Math.max(activeSteps.indexOf(currentStepIndex), 0) + 1,
      startTutorial,
      nextStep: () => {
        const next = TUTORIAL_STEPS.findIndex((step, index) => index > currentStepIndex && isStepAvailable(step));
        if (next < 0) completeTutorial();
        else change({ currentStepIndex: next });
      },
      prevStep: () => {
        const previous = TUTORIAL_STEPS.findLastIndex(
          (step, index) => index < currentStepIndex && isStepAvailable(step),
        );
        if (previous >= 0) change({ currentStepIndex: previous });
      },
      skipTutorial,
      completeTutorial,
      restartTutorial,
      isStepActive: (id) => currentStep?.id === id,
      getTargetRect: () => (currentStep && findTarget(currentStep)?.getBoundingClientRect()) ?? null,
    };
  }, [state, activeSteps, change, startTutorial, skipTutorial, completeTutorial, restartTutorial]);

  return <TutorialContext value={value}>{children}</TutorialContext>;
}

/** Adopts a completion from another device, which is requested once per sign-in. */
function useCloudCompletion(change: (fields: Partial<TutorialState>) => void): void {
  const isLoading = useIsSessionLoading();
  const isSignedInNow = useIsSignedIn();
  const wasSignedIn = useRef<boolean>(null);

  useEffect(() => {
    if (isLoading || wasSignedIn.current === isSignedInNow) return;
    wasSignedIn.current = isSignedInNow;
    if (!isSignedInNow) return;
    const userId = getSessionUserId();
    // Requested only once, so the response counts even if this effect has run again in the meantime.
    void readCloudCompletedVersion().then((completedVersion) => {
      if (completedVersion === null || getSessionUserId() !== userId) return;
      change({ completedVersion });
      if (completedVersion === TUTORIAL_VERSION) saveTutorialCompletion();
    });
  }, [isLoading, isSignedInNow, change]);
}
