import { useCallback, useEffect, useMemo, useState } from 'react';
import { useUiStore } from '@/stores/ui';

/** Opens the credits dialog, optionally at the top-up. */
export function useCreditsDialog() {
  const [isTopupWanted, setIsTopupWanted] = useState(false);
  const open = useCallback((atTopup: boolean) => {
    setIsTopupWanted(atTopup);
    useUiStore.getState().openDialog('credits');
  }, []);
  const openCreditsDialog = useCallback(() => open(false), [open]);
  const openCreditsTopup = useCallback(() => open(true), [open]);
  const clearTopup = useCallback(() => setIsTopupWanted(false), []);

  // Components that don't get these callbacks request the top-up through the store.
  const isTopupRequested = useUiStore(({ dialogs }) => dialogs.topup);
  useEffect(() => {
    if (!isTopupRequested) return;
    useUiStore.getState().closeDialog('topup');
    openCreditsTopup();
  }, [isTopupRequested, openCreditsTopup]);

  return useMemo(
    () => ({ isTopupWanted, openCreditsDialog, openCreditsTopup, clearTopup }),
    [isTopupWanted, openCreditsDialog, openCreditsTopup, clearTopup],
  );
}

export type CreditsDialogControl = ReturnType<typeof useCreditsDialog>;
