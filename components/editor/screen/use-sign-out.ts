import { useCallback } from 'react';
import { useSignOutHere } from '@/components/account';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';
import { isLocalImageId } from '@/lib/materials/material-address';
import { useEditorStore } from '@/stores/editor';
import { useUiStore } from '@/stores/ui';
import { getUnsavedWorks } from '@/stores/unsaved-work';

/** The sign-out, which ends all that the user leaves behind. */
export function useSignOut() {
  const signOutHere = useSignOutHere();
  const signOut = useCallback(async () => {
    const signedOut = signOutHere(); // tells the open panels before the material goes
    // In a browser the sign-out may fail: there it goes with the session.
    if (isDesktopRuntime()) useEditorStore.getState().clearCurrentMaterial();
    await signedOut;
  }, [signOutHere]);

  /** Asks first when something would be lost. */
  const requestSignOut = useCallback(() => {
    if (isCurrentImageInCloudOnly() || isWorkDropped()) useUiStore.getState().openDialog('signOutConfirm');
    else signOut();
  }, [signOut]);

  return { signOut, requestSignOut };
}

function isCurrentImageInCloudOnly(): boolean {
  const { currentAiImageId, currentSourceImageId } = useEditorStore.getState();
  return Boolean(currentAiImageId || (currentSourceImageId && !isLocalImageId(currentSourceImageId)));
}

/** Only the desktop's host keeps open work for its owner. */
const isWorkDropped = (): boolean => !isDesktopRuntime() && getUnsavedWorks().length > 0;
