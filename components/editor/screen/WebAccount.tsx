import { useEffect } from 'react';
import { followSharedSession } from '@/client/account/follow-shared-session';
import { AuthDialog } from '@/components/account';
import { useAuthConfigStore } from '@/stores/auth-config';
import { useUiStore } from '@/stores/ui';
import { FlagDialog } from './FlagDialog';
import { SessionEndedCover } from './SessionEndedCover';

/** In an ordinary browser, the page itself signs people in and knows who is there. On the desktop, the host does both. */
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
