import type { ReactNode } from 'react';
import { cn } from '@/lib/utils/cn';

/** A titled sheet of samples. */
export function Sheet({ title, className, children }: { title: string; className?: string; children: ReactNode }) {
  return (
    <section className={cn('rounded-float bg-panel px-5 pt-3.75 pb-4', className)}>
      <h2 className="mb-3 font-semibold text-body">{title}</h2>
      {children}
    </section>
  );
}

export function Sample({ name, children }: { name: string; children: ReactNode }) {
  return (
    <figure className="flex flex-col items-center gap-1.5">
      {children}
      <figcaption className="text-fg-faint text-meta">{name}</figcaption>
    </figure>
  );
}

export const Column = ({ title, className, children }: { title: string; className?: string; children: ReactNode }) => (
  <section className={cn('min-w-0', className)}>
    <h2 className="mb-3 font-semibold text-body">{title}</h2>
    {children}
  </section>
);
