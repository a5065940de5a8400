import { Spinner } from '@/components/ui';

/** Covers the editor until it is known who works in it. */
export function EditorLoadingOverlay() {
  return (
    <div
      role="status"
      aria-busy="true"
      aria-live="polite"
      className="fixed inset-0 z-(--z-loading) flex flex-col items-center justify-center gap-3 bg-canvas text-body text-fg-muted"
    >
      <Spinner className="size-6 text-primary" />
      Loading editor...
    </div>
  );
}
