import { Ban, ImagePlus } from 'lucide-react';
import type { ReactNode } from 'react';
import { countFreeReferences } from '@/client/ai/add-references';
import { useFileDrop } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { cn } from '@/lib/utils/cn';

export interface ReferenceDropZoneProps {
  readonly onDrop: (files: readonly File[]) => void;
  /** No limit when absent. */
  readonly maxReferences: number | undefined;
  readonly currentCount: number;
  readonly disabled: boolean;
  readonly children: ReactNode;
}

/** Adds dropped images as references. Files dropped elsewhere in the window become the icon. */
export function ReferenceDropZone({ onDrop, maxReferences, currentCount, disabled, children }: ReferenceDropZoneProps) {
  const freeCount = countFreeReferences(maxReferences, currentCount);
  const { isOver, areaProps } = useFileDrop((files) => {
    if (!disabled && freeCount > 0 && files.length > 0) onDrop(files);
    return true;
  });

  return (
    <div className="relative z-(--z-drop-zone) -mx-2 -my-1 rounded-card bg-panel px-2 py-1" {...areaProps}>
      {children}
      {isOver && <DropHint isFull={freeCount === 0} />}
    </div>
  );
}

function DropHint({ isFull }: { readonly isFull: boolean }) {
  const { addReference, maxReferencesReached } = useLanguage().t.ai.settings;
  return (
    <div
      className={cn(
        'pointer-events-none absolute inset-0 flex animate-fade-in items-center justify-center gap-1.5 rounded-card border border-dashed bg-float [&_svg]:size-4',
        isFull
          ? 'border-line-strong text-fg-muted'
          : 'border-primary bg-linear-to-b from-primary-soft to-primary-soft text-primary',
      )}
    >
      {isFull ? <Ban /> : <ImagePlus />}
      {isFull ? maxReferencesReached : addReference}
    </div>
  );
}
