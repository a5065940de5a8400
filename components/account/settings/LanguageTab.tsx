import { Notice, Select } from '@/components/ui';
import { SUPPORTED_LANGUAGES, useLanguage } from '@/i18n';
import { SettingHeader, SettingsTab } from './SettingsTab';

const OPTIONS = Object.values(SUPPORTED_LANGUAGES).map(({ code, name, nativeName }) => ({
  value: code,
  label: `${nativeName} (${name})`,
}));

export function LanguageTab() {
  const { language, setLanguage, t } = useLanguage();
  const texts = t.userSettings.language;
  return (
    <SettingsTab className="gap-3">
      <SettingHeader title={texts.title} description={texts.description} />
      <Select
        size="lg"
        label={texts.title}
        value={language}
        onValueChange={(code) => void setLanguage(code)}
        options={OPTIONS}
      />
      <Notice variant="info">{texts.effectNote}</Notice>
    </SettingsTab>
  );
}
