import { useCallback, useEffect, useMemo, useState } from 'react';
import { useLanguage } from '@/i18n';
import { toast } from '@/stores/toast';
import { useUiStore } from '@/stores/ui';
import { CreditsDialog } from './later-dialogs';

/** The credits dialog, and whether it goes straight on to buying credits. */
export function useCreditsDialog() {
  const [isTopupWanted, setIsTopupWanted] = useState(false);
  const { insufficientCredits } = useLanguage().t.upscale.errors;
  const open = useCallback(
    (atTopup: boolean) => {
      if (!CreditsDialog) return toast({ variant: 'destructive', title: insufficientCredits });
      setIsTopupWanted(atTopup);
      useUiStore.getState().openDialog('credits');
    },
    [insufficientCredits],
  );
  const openCredits = useCallback(() => open(false), [open]);
  const openTopup = useCallback(() => open(true), [open]);
  const forgetTopup = useCallback(() => setIsTopupWanted(false), []);

  // Panels without a way to this screen ask for it through the store.
  const isTopupRequested = useUiStore(({ dialogs }) => dialogs.topup);
  useEffect(() => {
    if (!isTopupRequested) return;
    useUiStore.getState().closeDialog('topup');
    openTopup();
  }, [isTopupRequested, openTopup]);

  return useMemo(
    () => ({ isTopupWanted, openCredits, openTopup, forgetTopup }),
    [isTopupWanted, openCredits, openTopup, forgetTopup],
  );
}

export type CreditsDialogControl = ReturnType<typeof useCreditsDialog>;
