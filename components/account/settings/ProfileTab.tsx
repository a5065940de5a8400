import { useId } from 'react';
import { Button, Notice } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { Field } from './Field';
import { SettingsTab } from './SettingsTab';
import { type DisplayName, MAX_NAME_LENGTH } from './use-display-name';

export function ProfileTab({ name }: { readonly name: DisplayName }) {
  const texts = useLanguage().t.userSettings.profile;
  const formId = useId();
  const { entered, setEntered, isSaving, error, canSave, save } = name;
  return (
    <SettingsTab
      footer={
        <Button
          type="submit"
          form={formId}
          variant="primary"
          size="lg"
          busy={isSaving}
          disabled={!canSave && !isSaving}
        >
          {texts.saveChanges}
        </Button>
      }
    >
      <form
        id={formId}
        noValidate
        onSubmit={(event) => {
          event.preventDefault();
          void save();
        }}
      >
        <Field
          label={texts.displayName}
          value={entered}
          onChange={(event) => setEntered(event.target.value)}
          placeholder={texts.displayNamePlaceholder}
          maxLength={MAX_NAME_LENGTH}
          autoComplete="nickname"
          readOnly={isSaving}
          invalid={error !== null}
        />
        <p className="mt-2 text-fg-muted text-ui">{texts.displayNameHint}</p>
        {error && <Notice className="mt-3">{error}</Notice>}
      </form>
    </SettingsTab>
  );
}
