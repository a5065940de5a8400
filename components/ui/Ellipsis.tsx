import type { ComponentProps, PointerEvent } from 'react';
import { cn } from '@/lib/utils/cn';

export interface EllipsisProps extends ComponentProps<'span'> {
  /** Cuts the start of the text instead of its end: paths differ at their end. */
  keepEnd?: boolean;
}

/** Keeps text on one line. When it doesn't fit, a tooltip shows the whole text. */
export function Ellipsis({ keepEnd = false, className, children, ...props }: EllipsisProps) {
  const explain = ({ currentTarget: text }: PointerEvent<HTMLSpanElement>) => {
    text.title = text.scrollWidth > text.clientWidth ? (text.textContent ?? '') : '';
  };
  return (
    <span
      // Moves the ellipsis to the front; `bdi` keeps the text itself left to right.
      dir={keepEnd ? 'rtl' : undefined}
      className={cn('block min-w-0 truncate', className)}
      onPointerEnter={explain}
      {...props}
    >
      {keepEnd ? <bdi dir="ltr">{children}</bdi> : children}
    </span>
  );
}
