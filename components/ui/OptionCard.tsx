import { ChevronRight } from 'lucide-react';
import { Collapsible } from 'radix-ui';
import { type ReactNode, useId } from 'react';
import { cn } from '@/lib/utils/cn';
import { Checkbox } from './Checkbox';
import { CollapsibleContent } from './Collapsible';
import { Ellipsis } from './Ellipsis';

export interface OptionCardProps {
  title: string;
  description?: string;
  checked: boolean;
  onCheckedChange: (checked: boolean) => void;
  /** Whether the settings are open at first. Ticking the box doesn't open or close them. */
  defaultOpen?: boolean;
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
  disabled?: boolean;
  className?: string;
  /** The settings of the option. */
  children: ReactNode;
}

/** An option with settings of its own: a checkbox turns it on, and the header row opens and closes the settings. */
export function OptionCard({
  title,
  description,
  checked,
  onCheckedChange,
  defaultOpen,
  open,
  onOpenChange,
  disabled,
  className,
  children,
}: OptionCardProps) {
  const id = useId();
  return (
    <Collapsible.Root
      defaultOpen={defaultOpen}
      open={open}
      onOpenChange={onOpenChange}
      className={cn('rounded-card bg-well', className)}
    >
      <div className="relative flex gap-2.5 px-3 py-2.5">
        <Checkbox
          id={id}
          className="relative z-1"
          checked={checked}
          disabled={disabled}
          onCheckedChange={(next) => onCheckedChange(next === true)}
        />
        <div className="min-w-0 flex-1">
          <label htmlFor={id} className="relative z-1 block w-fit max-w-full select-none font-medium text-fg text-ui">
            <Ellipsis>{title}</Ellipsis>
          </label>
          {description && <p className="text-fg-faint text-meta">{description}</p>}
        </div>
        <Collapsible.Trigger
          aria-label={title}
          className="group flex h-4 scroll-mt-4 scroll-mb-8 items-center rounded-card text-fg-muted outline-none before:absolute before:inset-0 before:rounded-card focus-visible:before:outline-2 focus-visible:before:outline-primary focus-visible:before:outline-offset-2"
        >
          <ChevronRight className="size-4 transition-transform group-data-[state=open]:rotate-90" />
        </Collapsible.Trigger>
      </div>
      <CollapsibleContent>
        <div className="px-3 pb-3">{children}</div>
      </CollapsibleContent>
    </Collapsible.Root>
  );
}
