import { useState } from 'react';
import { useStableCallback } from '@/components/ui';
import { toast } from '@/stores/toast';
import { useFailureText } from './use-failure-text';

interface FormSubmissionOptions {
  /** False: the dialog has been closed, and what comes of it is told by a toast. */
  readonly isOpen: boolean;
  /** Of that toast. */
  readonly title: string;
  readonly failure: string;
}

/** Sends a form, and keeps what was typed when that fails. */
export function useFormSubmission({ isOpen, title, failure }: FormSubmissionOptions) {
  const describeFailure = useFailureText();
  const [isSubmitting, setSubmitting] = useState(false);
  const [error, setError] = useState<string | null>(null);

  const showError = useStableCallback((message: string) => {
    if (isOpen) setError(message);
    else toast({ variant: 'destructive', title, description: message });
  });
  /** `work` rejects with what the user is told. */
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
