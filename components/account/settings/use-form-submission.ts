import { useState } from 'react';
import { useStableCallback } from '@/components/ui';
import { toast } from '@/stores/toast';
import { useFailureText } from './use-failure-text';

interface FormSubmissionOptions {
  /** Once the dialog is closed, errors are shown in a toast. */
  readonly isOpen: boolean;
  /** The title of that toast. */
  readonly title: string;
  readonly failure: string;
}

export function useFormSubmission({ isOpen, title, failure }: FormSubmissionOptions) {
  const describeFailure = useFailureText();
  const [isSubmitting, setSubmitting] = useState(false);
  const [error, setError] = useState<string | null>(null);

  const showError = useStableCallback((message: string) => {
    if (isOpen) setError(message);
    else toast({ variant: 'destructive', title, description: message });
  });
  /** `work` rejects with an error whose message is shown to the user. */
  const submit = async (work: () => Promise<void>) => {
    if (isSubmitting) return;
    setError(null);
    setSubmitting(true);
    try {
      await work();
    } catch (reason) {
      console.error(`${failure}:`, reason);
      showError(describeFailure(reason, failure));
    } finally {
      setSubmitting(false);
    }
  };
  return { isSubmitting, error, clearError: () => setError(null), submit };
}
