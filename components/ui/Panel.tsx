import type { ComponentProps, ReactNode } from 'react';
import { cn } from '@/lib/utils/cn';
import { Ellipsis } from './Ellipsis';

export interface PanelHeaderProps extends Omit<ComponentProps<'header'>, 'title'> {
  icon?: ReactNode;
  title: ReactNode;
  /** Shown beside the title, such as a count. */
  badge?: ReactNode;
  /** Shown at the right end. */
  children?: ReactNode;
}

/** The 48 px head of a panel. */
export function PanelHeader({ icon, title, badge, className, children, ...props }: PanelHeaderProps) {
  return (
    <header
      className={cn('flex h-header shrink-0 items-center gap-2 px-4 [&>svg]:size-4 [&>svg]:text-fg-muted', className)}
      {...props}
    >
      {icon}
      <h2 className="min-w-0 font-semibold text-body text-fg">
        <Ellipsis>{title}</Ellipsis>
      </h2>
      {badge}
      <div className="-mr-2 ml-auto flex shrink-0 items-center">{children}</div>
    </header>
  );
}

export interface SectionProps extends Omit<ComponentProps<'section'>, 'title'> {
  title: ReactNode;
  /** At the right end of the heading row. */
  actions?: ReactNode;
}

/** A heading in a 32 px row, followed by its content. A line separates it from the section above. */
export function Section({ title, actions, className, children, ...props }: SectionProps) {
  return (
    <section className={cn('border-line px-4 pb-3 [section+&]:border-t [section+&]:pt-1', className)} {...props}>
      <div className="flex h-row items-center justify-between gap-3">
        <h3 className="min-w-0 font-semibold text-fg text-ui">
          <Ellipsis>{title}</Ellipsis>
        </h3>
        {actions && <div className="-mr-2 flex shrink-0 items-center">{actions}</div>}
      </div>
      {children}
    </section>
  );
}

export interface RowProps extends ComponentProps<'div'> {
  label: ReactNode;
  /** Id of the control that the label names. */
  htmlFor?: string;
  labelClassName?: string;
}

/** A label of 92 px and the control that fills the rest. */
export function Row({ label, htmlFor, className, labelClassName, children, ...props }: RowProps) {
  const Name = htmlFor ? 'label' : 'span';
  return (
    <div className={cn('flex min-h-row items-center gap-3 text-ui', className)} {...props}>
      <Name htmlFor={htmlFor} className={cn('w-23 shrink-0 text-fg-muted', labelClassName)}>
        <Ellipsis>{label}</Ellipsis>
      </Name>
      {children}
    </div>
  );
}
