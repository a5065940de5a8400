import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { getDraggedFiles, hasFiles, markOwnDrag } from '@/lib/utils/dragged-files';
import { isEditableText } from '../editable-text';
import { useImageImport } from './use-image-import';

/** `dragleave` also fires between two elements, but then a `dragover` follows at once and restarts the timer. */
const HIDE_AFTER_LEAVE_MS = 150;
/**
 * A drag over a closing dialog ends without `dragleave`. This delay is long because a pointer at rest may send no
 * events.
 */
const HIDE_AFTER_IDLE_MS = 2000;

/**
 * Imports images that are dropped anywhere on the window, and returns whether files are being dragged over it. When
 * inactive, it still keeps Chromium from opening a dropped file in place of the application.
 */
export function useImageDrop(isActive: boolean): boolean {
  const [isDragging, setIsDragging] = useState(false);
  const { importFiles } = useImageImport();
  const hideTimer = useRef<ReturnType<typeof setTimeout>>(undefined);

  const hideAfter = (milliseconds: number) => {
    clearTimeout(hideTimer.current);
    hideTimer.current = setTimeout(setIsDragging, milliseconds, false);
  };
  const move = useEffectEvent((event: DragEvent) => {
    // `dragenter` also has to be cancelled: it decides whether a drop is accepted until the next `dragover`, which may
    // never arrive after a dialog has closed under the dragged files.
    preventNavigation(event);
    if (!hasFiles(event.dataTransfer)) return;
    setIsDragging(true);
    hideAfter(HIDE_AFTER_IDLE_MS);
  });
  const leave = useEffectEvent(() => hideAfter(HIDE_AFTER_LEAVE_MS));
  const drop = useEffectEvent((event: DragEvent) => {
    clearTimeout(hideTimer.current);
    setIsDragging(false);
    // Another drop area, such as the strip of recent materials, has already taken the files.
    if (event.defaultPrevented) return;
    preventNavigation(event);
    const images = getDraggedFiles(event.dataTransfer);
    if (isActive && images.length > 0) void importFiles(images);
  });

  useEffect(() => {
    // Listens on the document because the shell rejects unhandled files on the window.
    const listeners = new AbortController();
    const { signal } = listeners;
    // An element removed during the drag, such as a closing dialog, still gets the drop, but the document doesn't.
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
      clearTimeout(hideTimer.current);
      listeners.abort();
    };
  }, []);

  return isActive && isDragging;
}

/** Prevents the browser's default action, except for text that is dragged into a text field. */
function preventNavigation(event: DragEvent): void {
  if (hasFiles(event.dataTransfer) || !isEditableText(event.target)) event.preventDefault();
}
