import type { AuthMode } from '@/desktop/shared/status';

export interface BrowserSignInCompletion {
  readonly authModeAtStart: AuthMode;
  readonly currentAuthMode: AuthMode;
  readonly authStateVersionAtStart: number;
  readonly currentAuthStateVersion: number;
  readonly intentCanceled: boolean;
}

/** Whether to drop a sign-in that finishes after the user has chosen otherwise. */
export function shouldCancelDesktopBrowserSignInCompletion(completion: BrowserSignInCompletion): boolean {
  const { authModeAtStart, currentAuthMode, authStateVersionAtStart, currentAuthStateVersion } = completion;
  return (
    currentAuthStateVersion !== authStateVersionAtStart ||
    completion.intentCanceled ||
    (currentAuthMode !== authModeAtStart && currentAuthMode === 'guest')
  );
}
