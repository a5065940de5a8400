import type { ComponentProps, PointerEvent } from 'react';
import { cn } from '@/lib/utils/cn';

export interface EllipsisProps extends ComponentProps<'span'> {
  /** Cuts at the front: paths differ at their end. */
  keepEnd?: boolean;
}

/** Keeps a text on one line; when it doesn't fit, the whole text shows as tooltip. */
export function Ellipsis({ keepEnd = false, className, children, ...props }: EllipsisProps) {
  const explain = ({ currentTarget: text }: PointerEvent<HTMLSpanElement>) => {
    text.title = text.scrollWidth > text.clientWidth ? (text.textContent ?? '') : '';
  };
  return (
    <span
      // The text itself still runs from left to right.
      dir={keepEnd ? 'rtl' : undefined}
      className={cn('block min-w-0 truncate', className)}
      onPointerEnter={explain}
      {...props}
    >
      {keepEnd ? <bdi dir="ltr">{children}</bdi> : children}
    </span>
  );
}
