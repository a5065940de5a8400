import { type DragEvent, useRef, useState } from 'react';
import { getDraggedFiles, hasFiles } from '@/lib/utils/dragged-files';

/**
 * An area that handles dropped image files itself; elsewhere in the window, they become the icon. It needs
 * `z-(--z-drop-zone)`. `onDrop` returns false to leave the files to the window.
 */
export function useFileDrop(onDrop: (images: readonly File[]) => boolean) {
  const [isOver, setIsOver] = useState(false);
  /** A count because the pointer enters an element before it leaves the one around it. */
  const depth = useRef(0);
  const areaProps = {
    onDragEnter: ({ dataTransfer }: DragEvent) => {
      depth.current += 1;
      if (hasFiles(dataTransfer)) setIsOver(true);
    },
    onDragLeave: () => {
      depth.current = Math.max(0, depth.current - 1);
      if (depth.current === 0) setIsOver(false);
    },
    onDragOver: (event: DragEvent) => event.preventDefault(),
    onDrop: (event: DragEvent) => {
      depth.current = 0;
      setIsOver(false);
      if (hasFiles(event.dataTransfer) && onDrop(getDraggedFiles(event.dataTransfer))) event.preventDefault();
    },
  };
  return { isOver, areaProps };
}
