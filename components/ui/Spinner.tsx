import type { ComponentProps } from 'react';
import { cn } from '@/lib/utils/cn';

/** An open ring that turns. Silent for screen readers: say in words what is awaited. */
export function Spinner({ className, ...props }: ComponentProps<'svg'>) {
  return (
    <svg
      viewBox="0 0 16 16"
      fill="none"
      aria-hidden="true"
      className={cn('size-4 shrink-0 animate-spin', className)}
      {...props}
    >
      <path d="M10.2 2.4a6 6 0 1 1-4.4 0" stroke="currentColor" strokeWidth="1.5" strokeLinecap="round" />
    </svg>
  );
}
