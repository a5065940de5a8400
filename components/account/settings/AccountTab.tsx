import { LogOut, Trash2 } from 'lucide-react';
import { Button, Notice, Separator } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { NoticeText, SettingHeader, SettingsTab } from './SettingsTab';
import type { AccountExit } from './use-account-exit';

interface AccountTabProps {
  readonly exit: AccountExit;
  readonly onDelete: () => void;
}

export function AccountTab({ exit: { isSigningOut, requestSignOut }, onDelete }: AccountTabProps) {
  const { auth, common, userSettings } = useLanguage().t;
  const texts = userSettings.account;
  return (
    <SettingsTab className="gap-3">
      <SettingHeader title={auth.signOut} description={texts.signOutDescription} />
      <Button size="lg" icon={<LogOut />} busy={isSigningOut} onClick={() => void requestSignOut()}>
        {isSigningOut ? common.loading : auth.signOut}
      </Button>
      <Separator className="my-2" />
      <SettingHeader title={texts.deleteAccount} description={texts.deleteAccountDescription} isDangerous />
      <Notice role="note" className="shrink-0">
        <NoticeText title={texts.deleteWarningTitle}>{texts.deleteWarningDescription}</NoticeText>
      </Notice>
      <Button variant="destructive" size="lg" icon={<Trash2 />} onClick={onDelete}>
        {texts.deleteAccount}
      </Button>
    </SettingsTab>
  );
}
