import { useCallback } from 'react';
import { signOutHere } from '@/client/account/leave-account';
import { useLanguage } from '@/i18n';
import { describeServiceFailure } from '@/lib/utils/describe-error';
import { toast } from '@/stores/toast';

/** Signs out on this device. Resolves to false when that failed, after showing the error to the user. */
export function useSignOutHere(): () => Promise<boolean> {
  const { auth, errors } = useLanguage().t;
  return useCallback(async () => {
    try {
      await signOutHere();
      return true;
    } catch (error) {
      console.error('Failed to sign out:', error);
      const texts = { network: errors.network, serverError: 'Failed to sign out. Please try again.' };
      toast({ variant: 'destructive', title: auth.signOut, description: describeServiceFailure(error, texts) });
      return false;
    }
  }, [auth, errors]);
}
