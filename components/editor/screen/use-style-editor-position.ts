import { useCallback, useEffect } from 'react';
import { getUserPreference, setUserPreference, USER_PREFERENCE_NAMES } from '@/lib/preferences/user-preferences';
import { type StyleEditorPosition, useUiStore } from '@/stores/ui';

const PREFERENCE = USER_PREFERENCE_NAMES.STYLE_EDITOR_POSITION;

/** Syncs the style editor's side between the user's devices. Returns a function that changes it. */
export function useStyleEditorPosition(isSignedIn: boolean): (position: StyleEditorPosition) => void {
  useEffect(() => {
    let isWanted = true;
    getUserPreference(PREFERENCE, 'right', isSignedIn).then(
      (position) => {
        if (isWanted && (position === 'left' || position === 'right')) {
          useUiStore.getState().setStyleEditorPosition(position);
        }
      },
      (error) => console.error('Failed to load style editor position:', error),
    );
    return () => {
      isWanted = false;
    };
  }, [isSignedIn]);

  return useCallback(
    (position) => {
      useUiStore.getState().setStyleEditorPosition(position);
      setUserPreference(PREFERENCE, position, isSignedIn);
    },
    [isSignedIn],
  );
}
