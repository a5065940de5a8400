import { renameSessionUser } from '@/client/account/profile-name';
import { SignOutConfirmDialog, type UserMenuProps } from '@/components/account';
import { useUiStore } from '@/stores/ui';
import { useTutorial } from '../onboarding/TutorialProvider';
import { FlagDialog } from './FlagDialog';
import { CreditsDialog, InvitationDialog, UserSettingsDialog, type UserSettingsDialogProps } from './later-dialogs';
import type { CreditsDialogControl } from './use-credits-dialog';
import type { EditorAccount } from './use-editor-account';

/** What the account menu can open. */
export function getAccountDialogOpeners({
  openCredits,
  openTopup,
}: CreditsDialogControl): Omit<UserMenuProps, 'user' | 'onSignOut'> {
  const { openDialog } = useUiStore.getState();
  return {
    onOpenUserSettings: UserSettingsDialog ? () => openDialog('userSettings') : undefined,
    onOpenCreditsDialog: CreditsDialog ? openCredits : undefined,
    onOpenTopup: CreditsDialog ? openTopup : undefined,
    onOpenInvitationDialog: InvitationDialog ? () => openDialog('invitation') : undefined,
  };
}

export interface AccountDialogsProps {
  readonly account: EditorAccount;
  readonly credits: CreditsDialogControl;
  readonly onSignOut: () => void;
}

export function AccountDialogs({ account: { user }, credits, onSignOut }: AccountDialogsProps) {
  return (
    <>
      {user && UserSettingsDialog && (
        <FlagDialog name="userSettings">
          {(control) => (
            <UserSettingsDialogWithTutorial {...control} currentName={user.name} onUpdateName={renameSessionUser} />
          )}
        </FlagDialog>
      )}
      {user && CreditsDialog && (
        <FlagDialog name="credits" onClose={credits.forgetTopup}>
          {(control) =>
            CreditsDialog && (
              <CreditsDialog
                {...control}
                openTopupOnOpen={credits.isTopupWanted}
                onTopupAutoOpenHandled={credits.forgetTopup}
              />
            )
          }
        </FlagDialog>
      )}
      {user && InvitationDialog && (
        <FlagDialog name="invitation">{(control) => InvitationDialog && <InvitationDialog {...control} />}</FlagDialog>
      )}
      <FlagDialog name="signOutConfirm">
        {(control) => <SignOutConfirmDialog {...control} onConfirm={onSignOut} />}
      </FlagDialog>
    </>
  );
}

/** The settings can show the tour of the editor once more. */
export function UserSettingsDialogWithTutorial(props: Omit<UserSettingsDialogProps, 'onRestartTutorial'>) {
  const { startTutorial } = useTutorial();
  return UserSettingsDialog && <UserSettingsDialog {...props} onRestartTutorial={startTutorial} />;
}
