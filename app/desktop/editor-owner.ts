import { type DesktopAuthState, toStorageNamespace } from '@/desktop/shared/status';
import { useEditorStore } from '@/stores/editor';
import { useUiStore } from '@/stores/ui';

const GUEST = 'guest';

/**
 * The editor's work outlives the editor, for the same user to go on with after signing in again, and for a guest to
 * take along into an account. Nobody else finds a user's picture. Gives whose work it is now.
 */
export function leaveWorkToOwner(owner: string | null, auth: DesktopAuthState): string | null {
  if (auth.mode === 'unknown') return owner;
  const next = toStorageNamespace(auth);
  if (owner !== null && owner !== GUEST && owner !== next) {
    useEditorStore.getState().clearCurrentMaterial();
    const ui = useUiStore.getState();
    ui.closeAllDialogs(); // some show a picture
    // The library may have been choosing references for the former user.
    ui.setMaterialsLibraryMode('single');
    ui.setReferenceSelectCallback(null);
    ui.setInitialSelectedUrls([]);
  }
  return next;
}
