import { useEffect, useState } from 'react';
import { Spinner } from '@/components/ui';
import { useLabelTexts } from '@/i18n';
import { useSessionStore } from '@/stores/session';

/** The longest that a slow service may block the features that need no account. */
const PATIENCE_MS = 4000;

/** Covers the editor at startup until the session is known. */
export function EditorLoadingOverlay() {
  const isFirstAnswerMissing = useSessionStore(({ hasInitialized }) => !hasInitialized);
  const { loadingEditor } = useLabelTexts();
  const [isPatient, setPatient] = useState(true);
  useEffect(() => {
    const timer = setTimeout(() => setPatient(false), PATIENCE_MS);
    return () => clearTimeout(timer);
  }, []);
  if (!isFirstAnswerMissing || !isPatient) return null;
  return (
    <div
      role="status"
      aria-busy="true"
      aria-live="polite"
      className="fixed inset-0 z-(--z-loading) flex flex-col items-center justify-center gap-3 bg-canvas text-body text-fg-muted"
    >
      <Spinner className="size-6 text-primary" />
      {loadingEditor}
    </div>
  );
}
