/*
 * Combines two sources into the panel's state: the statuses that the host sends through
 * followUpdates, and the results of the actions started with run. Both write the same status, so
 * the latest to arrive is shown. running marks an action from the click until it ends, and
 * actionError keeps its failure until the next action or a status that is not an error.
 */
import { useEffect, useState } from 'react';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { UpdateStatus } from '@/desktop/shared/updates';
import { followUpdates } from './follow-updates';
import type { UpdateTexts } from './update-texts';

export type UpdateAction = 'check' | 'download' | 'install';

/** Used until the host has responded. */
const DEFAULT_UPDATE_STATUS: Omit<UpdateStatus, 'compatibility'> = {
  phase: 'disabled',
  currentVersion: '0.0.0',
  availableVersion: null,
  releaseName: null,
  releaseDate: null,
  releaseNotes: null,
  progress: null,
  error: null,
  feedUrl: null,
  autoDownload: false,
  isPackaged: false,
  canCheck: false,
  canDownload: false,
  canInstall: false,
  lastCheckedAt: null,
  lastInstallResult: null,
  updatedAt: Date.now(),
};

/** The update's status, the action that the user has started in this panel, and its error. */
export function useUpdatePanel(texts: UpdateTexts) {
  const [status, setStatus] = useState(DEFAULT_UPDATE_STATUS);
  const [running, setRunning] = useState<UpdateAction | null>(null);
  const [actionError, setActionError] = useState<string | null>(null);

  // Subscribes once. The callback uses only state setters, so the empty dependency list leaves no
  // outdated values in it, and the function returned by followUpdates serves as the cleanup.
  useEffect(
    () =>
      followUpdates((next) => {
        // An 'error' status leaves actionError alone, so the failed action's more specific message
        // stays in view.
        setStatus(next);
        if (next.phase !== 'error') setActionError(null);
        // The user has chosen not to quit, or the installation has failed.
        if (next.phase !== 'installing') setRunning((action) => (action === 'install' ? null : action));
      }),
    [],
  );

  const run = async (action: UpdateAction) => {
    const updates = getDesktopBridge()?.updates;
    if (!updates) return;
    setRunning(action);
    setActionError(null);
    // The install branch has to await inside the try: returning the bare promise would let a
    // rejection bypass the catch.
    try {
      // The button stays busy: the application closes to install.
      if (action === 'install') return await updates.install();
      const next = await updates[action]();
      setStatus(next);
      setActionError(describeOutcome(action, next, texts));
    } catch (error) {
      setActionError((error instanceof Error && error.message) || texts.actionFailed);
    }
    // A successful install returns before this line, whereas a rejected one reaches it and frees
    // the button again.
    setRunning(null);
  };

  return { status, running, actionError, run };
}

function describeOutcome(
  action: Exclude<UpdateAction, 'install'>,
  { phase, error }: UpdateStatus,
  texts: UpdateTexts,
): string | null {
  // A call can resolve and still report a failure through the phase, so the result is examined as
  // well as exceptions.
  if (phase === 'error') return error || (action === 'check' ? texts.failedCheck : texts.failedDownload);
  if (phase === 'disabled' && action === 'check') return error || texts.disabled;
  return null;
}
