import { useEffect, useRef } from 'react';
import type { IconSetCrop } from '@/lib/icon-set/crops';
import { cn } from '@/lib/utils/cn';

export interface IconSetItemImageProps {
  readonly icon: IconSetCrop;
  /** Shows the icon's traced outlines, if it has any. */
  readonly vector: boolean;
  readonly className?: string;
}

export function IconSetItemImage({ icon, vector, className }: IconSetItemImageProps) {
  const image = useRef<HTMLImageElement>(null);
  // SVGs from outside the application are shown as pixels.
  const svg = vector && !icon.nativeSvg ? icon.svg : undefined;
  const bitmap = icon.animation?.preview ?? icon.png;
  useEffect(() => {
    let url: string | undefined;
    // Deferred because each new object URL blocks the page for a moment, which is noticeable with dozens at once.
    const timer = setTimeout(() => {
      url = URL.createObjectURL(svg ? new Blob([svg], { type: 'image/svg+xml' }) : bitmap);
      if (image.current) image.current.src = url;
    });
    return () => {
      clearTimeout(timer);
      if (url) URL.revokeObjectURL(url);
    };
  }, [svg, bitmap]);
  // Hidden until it has a `src`, or the browser would draw a frame.
  const look = 'size-full object-contain [&:not([src])]:invisible';
  return <img ref={image} alt="" draggable={false} className={cn(look, className)} />;
}
