import { Skeleton } from '@/components/ui';
import { cn } from '@/lib/utils/cn';

interface RenderedIconProps {
  /** Undefined until the render is ready. */
  readonly url: string | undefined;
  /** The displayed size in CSS pixels. */
  readonly side: number;
  readonly isPixelated?: boolean;
}

/** A rendered icon, which fades in over its placeholder. */
export function RenderedIcon({ url, side, isPixelated = false }: RenderedIconProps) {
  if (!url) return <Skeleton className="absolute inset-0 rounded-none" />;
  return (
    <img
      src={url}
      alt=""
      draggable={false}
      width={side}
      height={side}
      className={cn('animate-fade-in', isPixelated && '[image-rendering:pixelated]')}
      style={{ width: side, height: side, animationDuration: 'var(--duration-size)' }}
    />
  );
}
