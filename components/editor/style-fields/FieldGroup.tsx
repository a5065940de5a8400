import type { ReactNode, Ref } from 'react';
import { Ellipsis } from '@/components/ui';

export interface FieldGroupProps {
  title: string;
  /** At the right end of the title. */
  actions?: ReactNode;
  ref?: Ref<HTMLElement>;
  children: ReactNode;
}

/** Fields under a quiet title, within a section. */
export function FieldGroup({ title, actions, ref, children }: FieldGroupProps) {
  return (
    <section ref={ref} aria-label={title} className="[section+&]:mt-1">
      <div className="flex h-control items-center justify-between gap-3 text-fg-muted">
        <Ellipsis>{title}</Ellipsis>
        {actions && <div className="-mr-2 flex shrink-0 items-center">{actions}</div>}
      </div>
      {children}
    </section>
  );
}
