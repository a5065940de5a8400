import { Fragment } from 'react';
import { renameSessionUser } from '@/client/account/profile-name';
import {
  CreditsDialog,
  InvitationDialog,
  SignOutConfirmDialog,
  type UserMenuProps,
  UserSettingsDialog,
  type UserSettingsDialogProps,
} from '@/components/account';
import { onDemand } from '@/components/ui';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';
import { useUiStore } from '@/stores/ui';
import { FlagDialog } from './FlagDialog';
import type { CreditsDialogControl } from './use-credits-dialog';
import type { EditorAccount } from './use-editor-account';
import { useTutorialRestart } from './use-tutorial-restart';
import type { Workspaces } from './use-workspace-mode';

const WebAccount = onDemand(async () => (await import('./WebAccount')).WebAccount);

/** The callbacks with which the account menu opens its dialogs. */
export function getAccountDialogOpeners({
  openCreditsDialog,
  openCreditsTopup,
}: CreditsDialogControl): Omit<UserMenuProps, 'user' | 'onSignOut'> {
  const { openDialog } = useUiStore.getState();
  return {
    onOpenUserSettings: () => openDialog('userSettings'),
    onOpenCreditsDialog: openCreditsDialog,
    onOpenTopup: openCreditsTopup,
    onOpenInvitationDialog: () => openDialog('invitation'),
  };
}

export interface AccountDialogsProps {
  readonly account: EditorAccount;
  readonly credits: CreditsDialogControl;
  readonly workspaces: Workspaces;
  readonly onSignOut: () => void;
}

export function AccountDialogs({ account: { user }, credits, workspaces, onSignOut }: AccountDialogsProps) {
  return (
    <>
      {user && (
        // The key resets the dialogs for another user, who must not see the previous user's data.
        <Fragment key={user.id}>
          <FlagDialog name="userSettings">
            {(control) => (
              <UserSettingsDialogWithTutorial {...control} currentName={user.name} workspaces={workspaces} />
            )}
          </FlagDialog>
          <FlagDialog name="credits" onClose={credits.clearTopup}>
            {(control) => (
              <CreditsDialog
                {...control}
                openTopupOnOpen={credits.isTopupWanted}
                onTopupAutoOpenHandled={credits.clearTopup}
              />
            )}
          </FlagDialog>
          <FlagDialog name="invitation">{(control) => <InvitationDialog {...control} />}</FlagDialog>
        </Fragment>
      )}
      <FlagDialog name="signOutConfirm">
        {(control) => <SignOutConfirmDialog {...control} onConfirm={onSignOut} />}
      </FlagDialog>
      {!isDesktopRuntime() && <WebAccount />}
    </>
  );
}

interface SettingsWithTutorialProps extends Pick<UserSettingsDialogProps, 'open' | 'onOpenChange' | 'currentName'> {
  readonly workspaces: Workspaces;
}

function UserSettingsDialogWithTutorial({ workspaces, ...props }: SettingsWithTutorialProps) {
  const restartTutorial = useTutorialRestart(workspaces);
  return <UserSettingsDialog {...props} onUpdateName={renameSessionUser} onRestartTutorial={restartTutorial} />;
}
