import { useEffect } from 'react';
import { shouldShowPopup } from '@/client/onboarding/popup-manager';
import { dialogOnDemand } from '@/components/ui';
import { useInvitationRequired } from '@/stores/auth-config';
import { useSessionStore } from '@/stores/session';
import { useUiStore } from '@/stores/ui';
import { comesFromWebSite } from '../web-referrer';
import { FlagDialog } from './FlagDialog';
import type { EditorAccount } from './use-editor-account';

const WelcomeDialog = dialogOnDemand(async () => (await import('../onboarding/WelcomeDialog')).WelcomeDialog);

/** Welcomes new users once. Users who come from the web site have already read it all there. */
export function Welcome({ account: { user, isLoading, openSignIn } }: { readonly account: EditorAccount }) {
  const requireInvitation = useInvitationRequired();
  const userId = user?.id;
  // A failed request must not make a signed-in user look like a new one.
  const isUnknown = useSessionStore(({ error }) => Boolean(error)) || isLoading;
  useEffect(() => {
    if (isUnknown || comesFromWebSite()) return;
    if (shouldShowPopup('welcome', { isLoggedIn: Boolean(userId) })) useUiStore.getState().openDialog('welcome');
  }, [userId, isUnknown]);

  return (
    <FlagDialog name="welcome">
      {(control) => (
        <WelcomeDialog {...control} onLogin={() => openSignIn('signup')} requireInvitation={requireInvitation} />
      )}
    </FlagDialog>
  );
}
