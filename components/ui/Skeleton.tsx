import type { ComponentProps } from 'react';
import { cn } from '@/lib/utils/cn';

/** A grey tile in the place where a picture or text will come. */
export function Skeleton({ className, ...props }: ComponentProps<'div'>) {
  return <div aria-hidden="true" className={cn('shimmer rounded-card bg-control', className)} {...props} />;
}
