import { CircleUserRound, History, Plus } from 'lucide-react';
import type { ReactNode } from 'react';
import { isAgentModeEnabled, UserMenu, type UserMenuProps } from '@/components/account';
import { useImageTools } from '@/components/ai';
import { Button, Separator, Spinner } from '@/components/ui';
import { getDesktopBridge, isDesktopRuntime } from '@/desktop/bridge/client.page';
import type { DesktopPlatform } from '@/desktop/shared/status';
import { useLabelTexts, useLanguage } from '@/i18n';
import { cn } from '@/lib/utils/cn';
import { useCurrentPreviewUrl } from '@/stores/editor';
import { EditorFileMenu } from '../edit-files/EditorFileMenu';
import { useEditFiles } from '../edit-files/use-edit-files';
import { useImageImport } from '../import/use-image-import';
import { EditorModeSwitcher } from './EditorModeSwitcher';
import { OutdatedBrowserBanner } from './OutdatedBrowserBanner';
import type { EditorAccount } from './use-editor-account';
import type { Workspaces } from './use-workspace-mode';

export interface EditorHeaderProps {
  readonly platform: DesktopPlatform;
  readonly workspaces: Workspaces;
  readonly account: EditorAccount;
  readonly accountActions: Omit<UserMenuProps, 'user'>;
  readonly onOpenHistory: () => void;
}

/** The window's top bar. Users can also drag a frameless window by it. */
export function EditorHeader({
  platform,
  workspaces: { mode, changeMode },
  account,
  accountActions,
  onOpenHistory,
}: EditorHeaderProps) {
  const { t } = useLanguage();
  const { importFromPicker } = useImageImport();
  const isAppIcon = mode === 'app-icon';
  return (
    <header
      data-testid="editor-header"
      className={cn(
        'desktop-titlebar relative z-(--z-header) flex h-header shrink-0 items-center gap-2 border-line border-b bg-canvas pr-3 pl-2',
        platform !== 'linux' && 'desktop-titlebar-drag',
        platform === 'darwin' && 'pl-[max(8px,var(--mac-buttons-width))]',
        platform === 'win32' && 'pr-[max(12px,var(--window-buttons-width))]',
      )}
    >
      {(isAppIcon || isDesktopRuntime()) && <FileMenu isAppIcon={isAppIcon} />}
      <h1 className="select-none whitespace-nowrap pr-3 font-semibold text-body text-fg">Glimbra</h1>
      <EditorModeSwitcher value={mode} onChange={changeMode} agentEnabled={isAgentModeEnabled('desktop')} />
      <div className="flex min-w-0 flex-1 justify-center">
        <OutdatedBrowserBanner />
      </div>
      <div className="desktop-titlebar-no-drag flex items-center gap-2.5">
        {isAppIcon && (
          <>
            <HeaderButton icon={<Plus />} label={t.iconGenerator.header.newCreation} onClick={importFromPicker} />
            <HeaderButton icon={<History />} label={t.history.dialog.title} onClick={onOpenHistory} />
            <Separator orientation="vertical" className="mx-0.75 bg-line-strong" />
          </>
        )}
        {account.user ? <UserMenu user={account.user} {...accountActions} /> : <SignInButton account={account} />}
      </div>
    </header>
  );
}

function FileMenu({ isAppIcon }: { readonly isAppIcon: boolean }) {
  const { openEditFile, saveEditFile, exportEditAsPng } = useEditFiles();
  const { vectorize } = useImageTools();
  const imagePreview = useCurrentPreviewUrl();
  const editing = isAppIcon && {
    onOpenEdit: openEditFile,
    onSaveEdit: saveEditFile,
    onExportPng: exportEditAsPng,
    onOpenVectorize: () => vectorize.open(),
  };
  return (
    <EditorFileMenu
      imagePreview={isAppIcon ? imagePreview : null}
      {...editing}
      onQuitGlimbra={isDesktopRuntime() ? quit : undefined}
      buttonClassName="desktop-titlebar-no-drag size-control-lg"
    />
  );
}

function quit(): void {
  getDesktopBridge()
    ?.app.quit()
    .catch((error) => console.error('[IconGenerator] Failed to quit Desktop app:', error));
}

interface HeaderButtonProps {
  readonly icon: ReactNode;
  readonly label: string;
  readonly onClick: () => void;
}

function HeaderButton({ icon, label, onClick }: HeaderButtonProps) {
  return (
    <Button variant="ghost" icon={icon} aria-label={label} onClick={onClick}>
      <span className="hidden sm:inline">{label}</span>
    </Button>
  );
}

function SignInButton({ account: { signInPhase, openSignIn } }: { readonly account: EditorAccount }) {
  const { signIn } = useLanguage().t.auth;
  const { waiting } = useLabelTexts();
  return (
    <Button
      variant="ghost"
      icon={signInPhase === 'idle' ? <CircleUserRound /> : <Spinner />}
      disabled={signInPhase === 'opening'}
      onClick={() => openSignIn()}
    >
      {signInPhase === 'idle' ? signIn : waiting}
    </Button>
  );
}
