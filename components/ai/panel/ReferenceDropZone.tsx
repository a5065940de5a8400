import { Ban, ImagePlus } from 'lucide-react';
import { type DragEvent, type ReactNode, useRef, useState } from 'react';
import { getReferenceRoom } from '@/client/ai/add-references';
import { useLanguage } from '@/i18n';
import { cn } from '@/lib/utils/cn';
import { carriesFiles, getDraggedImages } from '@/lib/utils/dragged-files';

export interface ReferenceDropZoneProps {
  readonly onDrop: (files: readonly File[]) => void;
  /** No limit when absent. */
  readonly maxReferences: number | undefined;
  readonly currentCount: number;
  readonly disabled: boolean;
  readonly children: ReactNode;
}

/** Takes image files for itself: dropped elsewhere in the window, they become the icon. */
export function ReferenceDropZone({ onDrop, maxReferences, currentCount, disabled, children }: ReferenceDropZoneProps) {
  const [isOver, setIsOver] = useState(false);
  /** The pointer enters an element before it leaves the one around it. */
  const depth = useRef(0);
  const room = getReferenceRoom(maxReferences, currentCount);

  const enter = ({ dataTransfer }: DragEvent) => {
    depth.current += 1;
    if (carriesFiles(dataTransfer)) setIsOver(true);
  };
  const leave = () => {
    depth.current = Math.max(0, depth.current - 1);
    if (depth.current === 0) setIsOver(false);
  };
  const drop = (event: DragEvent) => {
    depth.current = 0;
    setIsOver(false);
    if (!carriesFiles(event.dataTransfer)) return;
    event.preventDefault();
    const images = getDraggedImages(event.dataTransfer).slice(0, room);
    if (!disabled && images.length > 0) onDrop(images);
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the menu inside does the same by keyboard
    <div
      className="relative z-(--z-drop-zone) -mx-2 -my-1 rounded-card bg-panel px-2 py-1"
      onDragEnter={enter}
      onDragLeave={leave}
      onDragOver={(event) => event.preventDefault()}
      onDrop={drop}
    >
      {children}
      {isOver && <DropInvitation isFull={room === 0} />}
    </div>
  );
}

function DropInvitation({ isFull }: { readonly isFull: boolean }) {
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
