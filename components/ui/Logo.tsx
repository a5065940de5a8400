import type { ComponentProps } from 'react';
import { cn } from '@/lib/utils/cn';
import logoUrl from './logo.svg';

/** The application's own icon, 24 px unless the classes say otherwise. */
export function Logo({ className, ...props }: ComponentProps<'img'>) {
  return <img src={logoUrl} alt="Glimbra" draggable={false} className={cn('size-6 shrink-0', className)} {...props} />;
}
