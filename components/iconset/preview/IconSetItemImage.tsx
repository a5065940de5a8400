import { useEffect, useRef } from 'react';
import type { IconSetCrop } from '@/lib/icon-set/crops';
import { cn } from '@/lib/utils/cn';

export interface IconSetItemImageProps {
  readonly icon: IconSetCrop;
  /** Shows the outlines that were traced here, when the icon has any. */
  readonly vector: boolean;
  readonly className?: string;
}

export function IconSetItemImage({ icon, vector, className }: IconSetItemImageProps) {
  const image = useRef<HTMLImageElement>(null);
  // Drawings that came from outside are shown as pixels.
  const svg = vector && !icon.nativeSvg ? icon.svg : undefined;
  const picture = icon.animation?.preview ?? icon.png;
  useEffect(() => {
    let url: string | undefined;
    // The page waits for each address that the browser gives out: with dozens at once, one would feel it.
    const timer = setTimeout(() => {
      url = URL.createObjectURL(svg ? new Blob([svg], { type: 'image/svg+xml' }) : picture);
      if (image.current) image.current.src = url;
    });
    return () => {
      clearTimeout(timer);
      if (url) URL.revokeObjectURL(url);
    };
  }, [svg, picture]);
  // Without an address, the browser draws a frame.
  const look = 'size-full object-contain [&:not([src])]:invisible';
  return <img ref={image} alt="" draggable={false} className={cn(look, className)} />;
}
