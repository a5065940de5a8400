import { useCallback, useEffect, useMemo, useState } from 'react';
import { useUiStore } from '@/stores/ui';

/** The credits dialog, and whether it goes straight on to buying credits. */
export function useCreditsDialog() {
  const [isTopupWanted, setIsTopupWanted] = useState(false);
  const open = useCallback((atTopup: boolean) => {
    setIsTopupWanted(atTopup);
    useUiStore.getState().openDialog('credits');
  }, []);
  const openCreditsDialog = useCallback(() => open(false), [open]);
  const openCreditsTopup = useCallback(() => open(true), [open]);
  const forgetTopup = useCallback(() => setIsTopupWanted(false), []);

  // Panels without a way to this screen ask for it through the store.
  const isTopupRequested = useUiStore(({ dialogs }) => dialogs.topup);
  useEffect(() => {
    if (!isTopupRequested) return;
    useUiStore.getState().closeDialog('topup');
    openCreditsTopup();
  }, [isTopupRequested, openCreditsTopup]);

  return useMemo(
    () => ({ isTopupWanted, openCreditsDialog, openCreditsTopup, forgetTopup }),
    [isTopupWanted, openCreditsDialog, openCreditsTopup, forgetTopup],
  );
}

export type CreditsDialogControl = ReturnType<typeof useCreditsDialog>;
