import { useEffect } from 'react';
import { shouldShowPopup } from '@/lib/onboarding/popup-manager';
import { useUiStore } from '@/stores/ui';
import type { EditorAccount } from './use-editor-account';
import { readMode } from './use-workspace-mode';

/** Greets newcomers, once, in the workspace for app icons. */
export function useWelcome({ user, isLoading }: EditorAccount, isActive: boolean): void {
  const userId = user?.id;
  useEffect(() => {
    if (isLoading || !isActive || readMode() === 'iconset') return;
    if (shouldShowPopup('welcome', { isLoggedIn: Boolean(userId) })) useUiStore.getState().openDialog('welcome');
  }, [userId, isLoading, isActive]);
}
