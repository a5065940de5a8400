import { useCallback, useState } from 'react';
import { clearPopupStatesOnLogout } from '@/client/onboarding/popup-manager';
import { dispatchUserSignOut } from '@/components/account';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { useEditorStore } from '@/stores/editor';
import { useUiStore } from '@/stores/ui';
import { EditorHistory } from '../undo/editor-history';

/** The editor's undo history, and the sign-out that ends it together with all else the user leaves behind. */
export function useSignOut() {
  const [history, setHistory] = useState(() => new EditorHistory());

  const signOut = useCallback(async () => {
    dispatchUserSignOut();
    setHistory(new EditorHistory());
    useEditorStore.getState().clearCurrentMaterial();
    clearPopupStatesOnLogout();
    await getDesktopBridge()?.app.signOut();
  }, []);

  /** Asks first when the current image lies in the cloud only. */
  const requestSignOut = useCallback(() => {
    if (isCurrentImageInCloudOnly()) useUiStore.getState().openDialog('signOutConfirm');
    else signOut();
  }, [signOut]);

  return { history, signOut, requestSignOut };
}

function isCurrentImageInCloudOnly(): boolean {
  const { currentAiImageId, currentSourceImageId } = useEditorStore.getState();
  return Boolean(currentAiImageId || (currentSourceImageId && !/^(mat_|local-)/.test(currentSourceImageId)));
}
