import { LoaderCircle, type LucideProps } from 'lucide-react';
import { cn } from '@/lib/utils/cn';

/** Hidden from screen readers: say in words what is loading. */
export function Spinner({ className, ...props }: LucideProps) {
  return <LoaderCircle aria-hidden="true" className={cn('size-4 shrink-0 animate-spin', className)} {...props} />;
}
