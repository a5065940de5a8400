import { useEffect, useState } from 'react';
import { Spinner } from '@/components/ui';
import { useLabelTexts } from '@/i18n';
import { useSessionStore } from '@/stores/session';

/** Limits how long a slow service can block features that need no account. */
const SESSION_TIMEOUT_MS = 4000;

/** Covers the editor at startup until the session is known. */
export function EditorLoadingOverlay() {
  const isSessionUnknown = useSessionStore(({ hasInitialized }) => !hasInitialized);
  const { loadingEditor } = useLabelTexts();
  const [isWaiting, setWaiting] = useState(true);
  useEffect(() => {
    const timer = setTimeout(() => setWaiting(false), SESSION_TIMEOUT_MS);
    return () => clearTimeout(timer);
  }, []);
  if (!isSessionUnknown || !isWaiting) return null;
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
