import { useEffect, useRef, useState } from 'react';
import { loadImage } from '@/client/materials/fetch-image';
import { MaterialImage } from '@/components/materials';
import { type AreaSize, keepPainted, Skeleton } from '@/components/ui';

/** The longer side in pixels, enough for the frame on a high-density screen. */
const SIDE = 1000;

interface ReducedImageProps {
  readonly src: string;
  readonly alt: string;
  /** Only the proportions count. */
  readonly size: AreaSize;
}

/**
 * Shows an image scaled down to about its displayed size. The largest images have a gigabyte of pixels, which an image
 * element would decode again and again.
 */
export function ReducedImage({ src, alt, size }: ReducedImageProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const [drawnSrc, setDrawnSrc] = useState<string | null>(null);
  const [failedSrc, setFailedSrc] = useState<string | null>(null);
  const isWide = size.width >= size.height;

  useEffect(() => {
    let isCurrent = true;
    const draw = async () => {
      const resize = isWide ? { resizeWidth: SIDE } : { resizeHeight: SIDE };
      const bitmap = await createImageBitmap(await loadImage(src), { ...resize, resizeQuality: 'high' });
      if (isCurrent && canvas.current) {
        canvas.current.width = bitmap.width;
        canvas.current.height = bitmap.height;
        canvas.current.getContext('2d')?.drawImage(bitmap, 0, 0);
        setDrawnSrc(src);
      }
      bitmap.close();
    };
    // Some images, such as SVGs, can only be shown by an image element.
    const tryDrawing = () => draw().catch(() => isCurrent && setFailedSrc(src));
    const stopPainting = canvas.current && keepPainted(canvas.current, tryDrawing);
    return () => {
      isCurrent = false;
      stopPainting?.();
    };
  }, [src, isWide]);

  return failedSrc === src ? (
    <MaterialImage src={src} alt={alt} loading="eager" objectFit="contain" containerClassName="size-full" />
  ) : (
    <>
      <canvas ref={canvas} role="img" aria-label={alt} className="size-full" />
      {drawnSrc !== src && <Skeleton className="absolute inset-0 rounded-none" />}
    </>
  );
}
