import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { carriesFiles, getDraggedFiles, markOwnDrag } from '@/lib/utils/dragged-files';
import { isEditableText } from '../editable-text';
import { useImageImport } from './use-image-import';

/** The page hears `dragover` again at once when the pointer has only gone on to another element. */
const AFTER_LEAVE_MS = 150;
/** Files that went away unheard, from over a dialog that has just closed. A pointer at rest may be silent for long. */
const AFTER_SILENCE_MS = 2000;

/**
 * Imports images that are dropped anywhere on the window, and tells while files are dragged over it. When it isn't
 * active it still keeps the page engine from opening a dropped file in place of the application.
 */
export function useImageDrop(isActive: boolean): boolean {
  const [isDragging, setIsDragging] = useState(false);
  const { importFiles } = useImageImport();
  const hiding = useRef<ReturnType<typeof setTimeout>>(undefined);

  const hideAfter = (milliseconds: number) => {
    clearTimeout(hiding.current);
    hiding.current = setTimeout(setIsDragging, milliseconds, false);
  };
  const move = useEffectEvent((event: DragEvent) => {
    // The element that the pointer has just reached answers for the drop until the pointer moves on. Where a dialog has
    // closed under the files, it never does.
    keepPage(event);
    if (!carriesFiles(event.dataTransfer)) return;
    setIsDragging(true);
    hideAfter(AFTER_SILENCE_MS);
  });
  const leave = useEffectEvent(() => hideAfter(AFTER_LEAVE_MS));
  const drop = useEffectEvent((event: DragEvent) => {
    clearTimeout(hiding.current);
    setIsDragging(false);
    // A drop area of its own, such as the strip of recent materials, has taken the files.
    if (event.defaultPrevented) return;
    keepPage(event);
    const images = getDraggedFiles(event.dataTransfer);
    if (isActive && images.length > 0) void importFiles(images);
  });

  useEffect(() => {
    // Not on the window: there the shell turns away files that nobody has taken.
    const listeners = new AbortController();
    const { signal } = listeners;
    // What leaves the page under the files, as a closing dialog does, still gets them, and the document never hears.
    const dropOnRemoved = (event: Event) => {
      if (event instanceof DragEvent && event.target instanceof Node && !event.target.isConnected) drop(event);
    };
    document.addEventListener('dragstart', ({ dataTransfer }) => markOwnDrag(dataTransfer), { signal });
    document.addEventListener('dragenter', (event) => move(event), { signal });
    document.addEventListener('dragleave', () => leave(), { signal });
    document.addEventListener(
      'dragover',
      (event) => {
        move(event);
        event.target?.addEventListener('drop', dropOnRemoved, { signal, once: true });
      },
      { signal },
    );
    document.addEventListener('drop', (event) => drop(event), { signal });
    return () => {
      clearTimeout(hiding.current);
      listeners.abort();
    };
  }, []);

  return isActive && isDragging;
}

/** Text that is dragged into a text field is left to the field. */
function keepPage(event: DragEvent): void {
  if (carriesFiles(event.dataTransfer) || !isEditableText(event.target)) event.preventDefault();
}
