import { useEffect } from 'react';
import { followSharedSession } from '@/client/account/follow-shared-session';
import { AuthDialog } from '@/components/account';
import { useAuthConfigStore } from '@/stores/auth-config';
import { useUiStore } from '@/stores/ui';
import { FlagDialog } from './FlagDialog';
import { SessionEndedCover } from './SessionEndedCover';

/** Sign-in and session of the web edition. On the desktop, the host handles both. */
export function WebAccount() {
  const initialMode = useUiStore(({ authInitialMode }) => authInitialMode);
  useEffect(followSharedSession, []);
  useEffect(() => {
    void useAuthConfigStore.getState().fetchConfig();
  }, []);
  return (
    <>
      <SessionEndedCover />
      <FlagDialog name="auth" onClose={() => useUiStore.getState().setAuthInitialMode('signin')}>
        {(control) => (
          <AuthDialog
            {...control}
            initialMode={initialMode}
            onAuthSuccess={() => console.info('[IconGenerator] Auth successful, session updated')}
          />
        )}
      </FlagDialog>
    </>
  );
}
