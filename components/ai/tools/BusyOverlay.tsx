import { Spinner } from '@/components/ui';
import { cn } from '@/lib/utils/cn';

interface BusyOverlayProps {
  readonly text: string | null;
  /** Set to false when there is no image to darken. */
  readonly hasImage?: boolean;
}

/** Covers an image that is being edited, or the place of one that is being generated. */
export function BusyOverlay({ text, hasImage = true }: BusyOverlayProps) {
  if (!text) return null;
  return (
    <div
      role="status"
      className={cn(
        'absolute inset-0 flex animate-fade-in items-center justify-center gap-2 text-fg text-ui',
        hasImage && 'bg-scrim',
      )}
    >
      <Spinner />
      {text}
    </div>
  );
}
