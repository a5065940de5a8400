import type { ComponentProps, FocusEvent } from 'react';
import { cn } from '@/lib/utils/cn';
import { selectedImageLook } from './look';

export interface ThumbnailProps extends ComponentProps<'button'> {
  /** Accessible name and tooltip. */
  label: string;
  selected?: boolean;
  /** 64 px in strips, 88 px for results; `fill` takes the width of its grid cell. */
  size?: 'md' | 'lg' | 'fill';
}

const sizes = { md: 'size-16', lg: 'size-22', fill: 'aspect-square w-full' };

/** A selectable image on a grey background, on which even black artwork is visible. The child is the image. */
export function Thumbnail({ label, selected = false, size = 'md', className, children, ...props }: ThumbnailProps) {
  return (
    <button
      type="button"
      aria-label={label}
      aria-pressed={selected}
      title={label}
      onFocus={showWhole}
      className={cn(
        'checkered relative shrink-0 overflow-hidden rounded-card transition-shadow disabled:pointer-events-none disabled:opacity-50 [&_img]:size-full [&_img]:object-contain',
        sizes[size],
        selected && selectedImageLook,
        className,
      )}
      {...props}
    >
      {children}
    </button>
  );
}

/** The browser doesn't scroll sideways to a focused element that is partly in view. */
function showWhole({ currentTarget }: FocusEvent<HTMLElement>): void {
  if (currentTarget.matches(':focus-visible')) currentTarget.scrollIntoView({ block: 'nearest', inline: 'nearest' });
}
