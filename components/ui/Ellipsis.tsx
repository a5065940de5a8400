import type { ComponentProps, PointerEvent } from 'react';
import { cn } from '@/lib/utils/cn';

/** Keeps a text on one line; when it doesn't fit, the whole text shows as tooltip. */
export function Ellipsis({ className, ...props }: ComponentProps<'span'>) {
  const explain = ({ currentTarget: text }: PointerEvent<HTMLSpanElement>) => {
    text.title = text.scrollWidth > text.clientWidth ? (text.textContent ?? '') : '';
  };
  return <span className={cn('block min-w-0 truncate', className)} onPointerEnter={explain} {...props} />;
}
