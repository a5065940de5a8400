import { useEffect, useState } from 'react';
import { useStableCallback } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { toast } from '@/stores/toast';
import { useFailureText } from './use-failure-text';

const MIN_NAME_LENGTH = 3;
export const MAX_NAME_LENGTH = 30;

interface DisplayNameOptions {
  readonly open: boolean;
  readonly currentName: string;
  readonly onUpdateName: (name: string) => Promise<void>;
}

export function useDisplayName({ open, currentName, onUpdateName }: DisplayNameOptions) {
  const texts = useLanguage().t.userSettings.profile;
  const describeFailure = useFailureText();
  const [entered, setEntered] = useState(currentName);
  const [isSaving, setSaving] = useState(false);
  const [error, setError] = useState<string | null>(null);

  useEffect(() => {
    if (!open) return;
    setEntered(currentName);
    setError(null);
  }, [open, currentName]);

  const name = entered.trim();
  const canSave = !isSaving && name !== currentName && name.length >= MIN_NAME_LENGTH;

  /** Uses a toast if the dialog has been closed in the meantime. */
  const showFailure = useStableCallback((message: string) => {
    if (open) setError(message);
    else toast({ variant: 'destructive', title: texts.updateError, description: message });
  });
  const save = async () => {
    if (!canSave) return;
    setSaving(true);
    setError(null);
    try {
      await onUpdateName(name);
      setEntered(name);
      toast({ variant: 'success', title: texts.updateSuccess, description: texts.updateSuccessDescription });
    } catch (failure) {
      console.error('Error updating nickname:', failure);
      showFailure(describeFailure(failure, texts.updateError));
    } finally {
      setSaving(false);
    }
  };

  return { entered, setEntered, isSaving, error, canSave, save };
}

export type DisplayName = ReturnType<typeof useDisplayName>;
