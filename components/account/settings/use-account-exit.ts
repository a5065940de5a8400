import { useEffect, useState } from 'react';
import { deleteAccount, signOutHere } from '@/client/account/leave-account';
import { useLanguage } from '@/i18n';
import { useSessionUser } from '@/stores/session';
import { toast } from '@/stores/toast';
import { useFailureText } from './use-failure-text';

/** The ways out: from this device, and for good. */
export function useAccountExit(open: boolean, close: () => void) {
  const { auth, userSettings } = useLanguage().t;
  const describeFailure = useFailureText();
  const userName = useSessionUser()?.name ?? '';
  const [isSigningOut, setSigningOut] = useState(false);
  const [isDeleting, setDeleting] = useState(false);
  const [confirmation, setConfirmation] = useState('');
  useEffect(() => {
    if (open) setConfirmation('');
  }, [open]);

  /** Says by itself when it fails: what led here may have worked. */
  const leaveApp = async () => {
    setSigningOut(true);
    try {
      await signOutHere();
      close();
    } catch (error) {
      console.error('Failed to sign out:', error);
      const description = describeFailure(error, 'Failed to sign out. Please try again.');
      toast({ variant: 'destructive', title: auth.signOut, description });
    } finally {
      setSigningOut(false);
    }
  };

  const canDelete = confirmation === userName && !isDeleting;
  /** True when the account is gone. */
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
    if (await tryToDelete()) await leaveApp();
    setDeleting(false);
  };

  return { userName, isSigningOut, leaveApp, isDeleting, confirmation, setConfirmation, canDelete, deleteForGood };
}

export type AccountExit = ReturnType<typeof useAccountExit>;
