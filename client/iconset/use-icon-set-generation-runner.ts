import { useEffect, useMemo, useSyncExternalStore } from 'react';
import { createIconSetGenerationHandler, registerIconSetGenerationHandler } from './generation-handlers';
import { IconSetGenerationRunner, type IconSetRunnerState, type IconSetRunRequest } from './generation-runner';

export interface IconSetGeneration extends IconSetRunnerState {
  readonly run: (request: IconSetRunRequest) => Promise<void>;
  readonly stop: () => void;
  readonly discard: () => void;
}

const SIGNED_OUT: IconSetRunnerState = { plan: null, running: false, error: null, lastQueued: null };
const doNothing = () => {};

/** Makes icon sets for the signed-in user and for tools, while the component is mounted. */
export function useIconSetGenerationRunner(userId: string | null | undefined): IconSetGeneration {
  const runner = useMemo(() => (userId ? new IconSetGenerationRunner(userId) : null), [userId]);
  useEffect(() => {
    if (!runner) return;
    const unregister = registerIconSetGenerationHandler(runner.userId, createIconSetGenerationHandler(runner));
    return () => {
      unregister();
      runner.stop();
    };
  }, [runner]);
  const state = useSyncExternalStore(runner?.subscribe ?? subscribeToNothing, runner?.getState ?? getSignedOut);
  return {
    ...state,
    run: runner?.run ?? (async () => {}),
    stop: runner?.stop ?? doNothing,
    discard: runner?.discard ?? doNothing,
  };
}

const subscribeToNothing = () => doNothing;
const getSignedOut = () => SIGNED_OUT;
