import { useId } from 'react';
import { Button, Notice, Switch } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { LoadFailure } from '../LoadFailure';
import { DesktopSyncStatusCard } from './DesktopSyncStatusCard';
import { NoticeText, SettingsTab } from './SettingsTab';
import type { PrivacySettings } from './use-privacy-choices';

export function PrivacyTab({ privacy }: { readonly privacy: PrivacySettings }) {
  const { errors, userSettings } = useLanguage().t;
  const texts = userSettings.privacy;
  const { choices, change, isChanged, isSaving, save, hasLoadFailed, retry } = privacy;
  return (
    <SettingsTab
      footer={
        <Button variant={isChanged ? 'primary' : 'secondary'} size="lg" busy={isSaving} onClick={() => void save()}>
          {texts.savePreferences}
        </Button>
      }
    >
      {hasLoadFailed && <LoadFailure text={errors.generic} onRetry={() => void retry()} className="mb-3" />}
      <Choice
        title={texts.cloudSync}
        description={texts.cloudSyncDescription}
        checked={choices.cloudSyncEnabled}
        onCheckedChange={(cloudSyncEnabled) => change({ cloudSyncEnabled })}
      />
      {!choices.cloudSyncEnabled && (
        <Notice variant="warning" className="mt-2.5">
          <NoticeText title={texts.cloudSyncWarning}>{texts.cloudSyncWarningDescription}</NoticeText>
        </Notice>
      )}
      <DesktopSyncStatusCard />
      <div className="mt-5">
        <Choice
          title={texts.analytics}
          description={texts.analyticsDescription}
          checked={choices.analyticsEnabled}
          onCheckedChange={(analyticsEnabled) => change({ analyticsEnabled })}
        />
      </div>
    </SettingsTab>
  );
}

interface ChoiceProps {
  readonly title: string;
  readonly description: string;
  readonly checked: boolean;
  readonly onCheckedChange: (checked: boolean) => void;
}

function Choice({ title, description, checked, onCheckedChange }: ChoiceProps) {
  const id = useId();
  return (
    <div>
      <div className="flex items-center justify-between gap-4">
        <label htmlFor={id} className="select-none font-medium text-body text-fg">
          {title}
        </label>
        <Switch id={id} checked={checked} onCheckedChange={onCheckedChange} aria-describedby={`${id}-text`} />
      </div>
      <p id={`${id}-text`} className="text-pretty text-fg-muted text-ui">
        {description}
      </p>
    </div>
  );
}
