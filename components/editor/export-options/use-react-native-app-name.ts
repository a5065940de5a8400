/** The name of the user's React Native app. The iOS folder for the icons has the same name. */
import { useEffect, useState } from 'react';
import { type ExportPathOptions, isSingleFolderName } from '@/lib/generator/preset-support/export-metadata';
import { getUserPreference, setUserPreference, USER_PREFERENCE_NAMES } from '@/lib/preferences/user-preferences';
import { useEditorStore } from '@/stores/editor';
import { onSessionUserLeave, useSessionUserId } from '@/stores/session';
import type { ReactNativeAppNameDialogProps } from './ReactNativeAppNameDialog';

const PREFERENCE = USER_PREFERENCE_NAMES.REACT_NATIVE_IOS_APP_NAME;

export function isValidAppName(name: string): boolean {
  return name.trim() !== '' && isSingleFolderName(name);
}

/** Leaves out an invalid name, so that other platforms can still be exported. */
export function toPathOptions(appName: string): ExportPathOptions {
  return isValidAppName(appName) ? { reactNativeIosAppName: appName.trim() } : {};
}

export interface ReactNativeAppName {
  readonly storedName: string;
  readonly persistAppName: (name: string) => void;
  /** With `pendingExport`, confirming the name starts the export. */
  readonly openAppNameDialog: (pendingExport: boolean) => void;
  readonly dialogProps: ReactNativeAppNameDialogProps;
}

export function useReactNativeAppName(runExport: (options: ExportPathOptions) => void): ReactNativeAppName {
  const userId = useSessionUserId();
  const isSignedIn = userId !== null;
  const [storedName, setStoredName] = useState('');
  const [enteredName, setEnteredName] = useState('');
  const [isOpen, setIsOpen] = useState(false);
  const [pendingExport, setPendingExport] = useState(false);
  const clearError = () => useEditorStore.getState().setError(null);

  useEffect(
    () =>
      onSessionUserLeave(() => {
        setStoredName('');
        setIsOpen(false);
      }),
    [],
  );

  useEffect(() => {
    let isWanted = true;
    getUserPreference(PREFERENCE, '', userId !== null).then(
      (name) => {
        if (isWanted) setStoredName(name.trim());
      },
      (error) => console.error('Failed to load React Native iOS app name:', error),
    );
    return () => {
      isWanted = false;
    };
  }, [userId]);

  const persistAppName = (name: string) => {
    setStoredName(name.trim());
    // The account's copy is saved in the background.
    setUserPreference(PREFERENCE, name.trim(), isSignedIn);
  };

  const openAppNameDialog = (forExport: boolean) => {
    setEnteredName(storedName);
    setPendingExport(forExport);
    setIsOpen(true);
    clearError();
  };

  const confirmReactNativeAppName = () => {
    const canClear = !pendingExport && enteredName.trim() === '';
    if (!isOpen || !(isValidAppName(enteredName) || canClear)) return;
    persistAppName(enteredName);
    setIsOpen(false);
    if (pendingExport) runExport(toPathOptions(enteredName));
  };

  return {
    storedName,
    persistAppName,
    openAppNameDialog,
    dialogProps: {
      open: isOpen,
      onOpenChange: setIsOpen,
      appName: enteredName,
      onAppNameChange: (name) => {
        setEnteredName(name);
        clearError();
      },
      onConfirm: confirmReactNativeAppName,
      isValid: isValidAppName(enteredName),
      pendingExport,
    },
  };
}
