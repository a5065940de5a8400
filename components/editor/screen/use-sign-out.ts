import { useCallback } from 'react';
import { useSignOutHere } from '@/components/account';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';
import { isLocalImageId } from '@/lib/materials/material-url';
import { useEditorStore } from '@/stores/editor';
import { useUiStore } from '@/stores/ui';
import { getUnsavedWorks } from '@/stores/unsaved-work';

/** Signs the user out and clears their work from the page. */
export function useSignOut() {
  const signOutHere = useSignOutHere();
  const signOut = useCallback(async () => {
    const signedOut = signOutHere(); // notifies the open panels before the material is cleared
    // In the web edition the sign-out may fail, so the material is only cleared when the session ends.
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

/** Whether a sign-out would discard open work. On the desktop, the host keeps it for the user. */
const isWorkDropped = (): boolean => !isDesktopRuntime() && getUnsavedWorks().length > 0;
