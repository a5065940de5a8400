import { useEffect, useState } from 'react';
import { deleteAccount } from '@/client/account/leave-account';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';
import { useLanguage } from '@/i18n';
import { useSessionUser } from '@/stores/session';
import { toast } from '@/stores/toast';
import { useUiStore } from '@/stores/ui';
import { getUnsavedWorks } from '@/stores/unsaved-work';
import { useSignOutHere } from '../use-sign-out-here';
import { useFailureText } from './use-failure-text';

/** Signs the user out on this device, or deletes the account. */
export function useAccountExit(open: boolean, close: () => void) {
  const { userSettings } = useLanguage().t;
  const signOut = useSignOutHere();
  const describeFailure = useFailureText();
  const userName = useSessionUser()?.name ?? '';
  const [isSigningOut, setSigningOut] = useState(false);
  const [isDeleting, setDeleting] = useState(false);
  const [confirmation, setConfirmation] = useState('');
  useEffect(() => {
    if (open) setConfirmation('');
  }, [open]);

  const signOutAndLeave = async () => {
    setSigningOut(true);
    if (await signOut()) {
      if (isDesktopRuntime()) close();
      else location.assign('/');
    }
    setSigningOut(false);
  };

  /** Only the host stores unsaved work for its owner: in a browser, the user is asked first. */
  const requestSignOut = async () => {
    if (isDesktopRuntime() || getUnsavedWorks().length === 0) await signOutAndLeave();
    else useUiStore.getState().openDialog('signOutConfirm');
  };

  const canDelete = confirmation === userName && !isDeleting;
  const tryToDelete = async (): Promise<boolean> => {
    try {
      await deleteAccount();
      return true;
    } catch (error) {
      console.error('Failed to delete account:', error);
      const description = describeFailure(error, 'An error occurred while deleting your account.');
      toast({ variant: 'destructive', title: userSettings.account.deleteFailed, description });
      return false;
    }
  };
  const deleteForGood = async () => {
    if (!canDelete) return;
    setDeleting(true);
    if (await tryToDelete()) {
      // In the desktop application, the host must be signed out as well.
      if (isDesktopRuntime()) await signOutAndLeave();
      else location.assign('/');
    }
    setDeleting(false);
  };

  return {
    userName,
    isSigningOut,
    signOutAndLeave,
    requestSignOut,
    isDeleting,
    confirmation,
    setConfirmation,
    canDelete,
    deleteForGood,
  };
}

export type AccountExit = ReturnType<typeof useAccountExit>;
