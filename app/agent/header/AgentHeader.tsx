import { PanelLeftClose } from 'lucide-react';
import { useEffect, useState } from 'react';
import { signOutHere } from '@/client/account/leave-account';
import { takeFromPreviousPage } from '@/client/page/next-page';
import { UserMenu } from '@/components/account';
import { type EditorMode, EditorModeSwitcher } from '@/components/editor';
import { DesktopWindowControls } from '@/components/frame';
import { IconButton } from '@/components/ui';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { DesktopPlatform } from '@/desktop/shared/status';
import { useLanguage } from '@/i18n';
import { cn } from '@/lib/utils/cn';
import { describeError } from '@/lib/utils/describe-error';
import { useAgentStore } from '@/stores/agent';
import type { PageSession } from '@/stores/session';
import { toast } from '@/stores/toast';
import { openEditor } from './open-editor';

export interface AgentHeaderProps {
  readonly session: PageSession;
  readonly isSidebarOpen: boolean;
  readonly onToggleSidebar: () => void;
}

/** The window's top row, as in the editor. */
export function AgentHeader({ session, isSidebarOpen, onToggleSidebar }: AgentHeaderProps) {
  const { header } = useLanguage().t.agent;
  const platform = usePlatform();
  const openDialog = (dialog: string) => () => openEditor({ workspace: useAgentStore.getState().workspace, dialog });
  const changeMode = (mode: EditorMode) => {
    if (mode !== 'agent') void openEditor({ workspace: mode });
  };
  return (
    <>
      <header
        className={cn(
          'desktop-titlebar relative z-(--z-header) flex h-header shrink-0 items-center gap-2 border-line border-b bg-canvas pr-3 pl-2',
          platform !== 'linux' && 'desktop-titlebar-drag',
          platform === 'darwin' && 'pl-[max(8px,var(--mac-buttons-width))]',
          platform === 'win32' && 'pr-[max(12px,var(--window-buttons-width))]',
        )}
      >
        <IconButton
          size="lg"
          className="desktop-titlebar-no-drag"
          icon={<PanelLeftClose className={cn(!isSidebarOpen && 'rotate-180')} />}
          label={header.conversations}
          aria-expanded={isSidebarOpen}
          onClick={onToggleSidebar}
        />
        <a
          href="/"
          onClick={(event) => {
            event.preventDefault();
            void openEditor({});
          }}
          className="desktop-titlebar-no-drag whitespace-nowrap pr-3 font-semibold text-body text-fg"
        >
          Glimbra
        </a>
        <EditorModeSwitcher value="agent" onChange={changeMode} />
        <div className="desktop-titlebar-no-drag ml-auto flex items-center">
          <UserMenu
            user={session.user}
            onOpenUserSettings={openDialog('userSettings')}
            onOpenCreditsDialog={openDialog('credits')}
            onOpenTopup={openDialog('topup')}
            onOpenInvitationDialog={openDialog('invitation')}
            onSignOut={signOut}
          />
        </div>
      </header>
      {platform === 'win32' && <DesktopWindowControls className="h-header" />}
    </>
  );
}

async function signOut(): Promise<void> {
  try {
    await signOutHere();
    takeFromPreviousPage('unsaved-work'); // the next user's editor must not restore it
    await openEditor({});
  } catch (error) {
    console.error('[Agent] Failed to sign out:', error);
    toast({ title: 'Sign out failed', description: describeError(error), variant: 'destructive' });
  }
}

function usePlatform(): DesktopPlatform | null {
  const [platform, setPlatform] = useState<DesktopPlatform | null>(null);
  useEffect(() => {
    let isUnmounted = false;
    getDesktopBridge()
      ?.app.getStatus()
      .then(
        (status) => !isUnmounted && setPlatform(status.platform),
        (error) => console.warn('[Agent] Failed to read the platform:', error),
      );
    return () => {
      isUnmounted = true;
    };
  }, []);
  return platform;
}
