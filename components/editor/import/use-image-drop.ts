import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { carriesFiles, getDraggedImages, markOwnDrag } from '@/lib/utils/dragged-files';
import { isEditableText } from '../editable-text';
import { importImageFiles } from './import-images';

/**
 * Imports images that are dropped anywhere on the window, and tells while files are dragged over it. When it isn't
 * active it still keeps the page engine from opening a dropped file in place of the application.
 */
export function useImageDrop(isActive: boolean): boolean {
  const [isDragging, setIsDragging] = useState(false);
  /** The pointer enters an element before it leaves the one around it. */
  const depth = useRef(0);

  const enter = useEffectEvent((event: DragEvent) => {
    depth.current += 1;
    if (carriesFiles(event.dataTransfer)) setIsDragging(true);
    // The element that the pointer has just reached answers for the drop until the pointer moves on. Where a dialog has
    // closed under the files, it never does.
    keepPage(event);
  });
  const leave = useEffectEvent(() => {
    depth.current = Math.max(0, depth.current - 1);
    if (depth.current === 0) setIsDragging(false);
  });
  const drop = useEffectEvent((event: DragEvent) => {
    depth.current = 0;
    setIsDragging(false);
    // A drop area of its own, such as the strip of recent materials, has taken the files.
    if (event.defaultPrevented) return;
    keepPage(event);
    const images = getDraggedImages(event.dataTransfer);
    if (isActive && images.length > 0) importImageFiles(images);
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
    document.addEventListener('dragenter', (event) => enter(event), { signal });
    document.addEventListener('dragleave', () => leave(), { signal });
    document.addEventListener(
      'dragover',
      (event) => {
        keepPage(event);
        event.target?.addEventListener('drop', dropOnRemoved, { signal, once: true });
      },
      { signal },
    );
    document.addEventListener('drop', (event) => drop(event), { signal });
    return () => listeners.abort();
  }, []);

  return isActive && isDragging;
}

/** Text that is dragged into a text field is left to the field. */
function keepPage(event: DragEvent): void {
  if (carriesFiles(event.dataTransfer) || !isEditableText(event.target)) event.preventDefault();
}
