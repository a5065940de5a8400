import { Skeleton } from '@/components/ui';
import { cn } from '@/lib/utils/cn';

interface RenderedIconProps {
  /** Undefined while it is being made. */
  readonly url: string | undefined;
  /** Pixels on the screen. */
  readonly side: number;
  readonly isPixelated?: boolean;
}

/** A finished picture, which fades in over the tile that held its place. */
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
