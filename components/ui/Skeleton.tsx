import type { ComponentProps } from 'react';
import { cn } from '@/lib/utils/cn';

/** A grey placeholder for an image or text that is still loading. */
export function Skeleton({ className, ...props }: ComponentProps<'div'>) {
  return <div aria-hidden="true" className={cn('shimmer rounded-card bg-control', className)} {...props} />;
}
