import { Check, ChevronDown } from 'lucide-react';
import { Select as Toolkit } from 'radix-ui';
import type { ReactNode } from 'react';
import { cn } from '@/lib/utils/cn';
import { Ellipsis } from './Ellipsis';
import { useFloatLevel } from './float-level';
import { menuPanel } from './look';

export interface SelectOption<Value extends string> {
  /** Must not be empty. */
  value: Value;
  label: string;
  /** Shown in the list as a second, fainter line. */
  detail?: string;
  icon?: ReactNode;
  disabled?: boolean;
}

export interface SelectGroup<Value extends string> {
  heading: string;
  options: readonly SelectOption<Value>[];
}

export interface SelectProps<Value extends string> {
  /** A value that isn't among the options shows the placeholder. */
  value: Value | undefined;
  onValueChange: (value: Value) => void;
  options: readonly (SelectOption<Value> | SelectGroup<Value>)[];
  placeholder?: string;
  /** Accessible name, when no `Label` points at `id`. */
  label?: string;
  id?: string;
  /** 28 px in panels, 32 px in dialogs. */
  size?: 'md' | 'lg';
  disabled?: boolean;
  invalid?: boolean;
  /** Stacking level of the list; the default is higher inside dialogs. */
  zIndex?: number;
  className?: string;
}

export function Select<Value extends string>({
  value,
  onValueChange,
  options,
  placeholder,
  label,
  id,
  size = 'md',
  disabled,
  invalid,
  zIndex,
  className,
}: SelectProps<Value>) {
  const level = useFloatLevel('list');
  const all = options.flatMap((entry) => ('options' in entry ? entry.options : [entry]));
  return (
    <Toolkit.Root
      value={value ?? ''}
      onValueChange={(next) => {
        const option = all.find((entry) => entry.value === next);
        if (option) onValueChange(option.value);
      }}
      disabled={disabled}
    >
      <Toolkit.Trigger
        id={id}
        aria-label={label}
        aria-invalid={invalid || undefined}
        className={cn(
          'flex min-w-0 select-none items-center justify-between gap-2 rounded-control border border-transparent bg-control pr-2 pl-2.5 font-medium text-fg text-ui transition-colors hover:bg-control-hover disabled:pointer-events-none disabled:opacity-50 aria-invalid:border-destructive data-[state=open]:border-primary data-[state=open]:bg-canvas data-placeholder:font-normal data-placeholder:text-fg-faint',
          size === 'lg' ? 'h-control-lg text-body' : 'h-control',
          className,
        )}
      >
        <Ellipsis>
          <Toolkit.Value placeholder={placeholder} />
        </Ellipsis>
        <Toolkit.Icon asChild>
          <ChevronDown className="size-3.5 shrink-0 text-fg-muted" />
        </Toolkit.Icon>
      </Toolkit.Trigger>
      <Toolkit.Portal>
        <Toolkit.Content
          position="popper"
          sideOffset={4}
          collisionPadding={8}
          style={{ zIndex: zIndex ?? level }}
          className={cn(
            menuPanel,
            'data-[state=closed]:animate-none max-h-(--radix-select-content-available-height) min-w-(--radix-select-trigger-width)',
          )}
        >
          <Toolkit.Viewport>
            {options.map((entry) =>
              'options' in entry ? (
                <Toolkit.Group key={entry.heading}>
                  <Toolkit.Label className="px-2 pt-2 pb-1 text-fg-faint text-meta">{entry.heading}</Toolkit.Label>
                  {entry.options.map((option) => (
                    <Option key={option.value} option={option} />
                  ))}
                </Toolkit.Group>
              ) : (
                <Option key={entry.value} option={entry} />
              ),
            )}
          </Toolkit.Viewport>
        </Toolkit.Content>
      </Toolkit.Portal>
    </Toolkit.Root>
  );
}

function Option({ option }: { option: SelectOption<string> }) {
  return (
    <Toolkit.Item
      value={option.value}
      disabled={option.disabled}
      className="flex min-h-control cursor-default select-none items-center gap-2 rounded-chip py-1 pr-2 pl-2 text-fg text-ui outline-none data-disabled:opacity-50 data-highlighted:bg-control-hover"
    >
      {option.icon}
      <span className="min-w-0 flex-1">
        <Toolkit.ItemText>{option.label}</Toolkit.ItemText>
        {option.detail && <span className="block text-fg-faint text-meta">{option.detail}</span>}
      </span>
      <span className="size-3.5 shrink-0">
        <Toolkit.ItemIndicator>
          <Check className="size-3.5 text-primary" />
        </Toolkit.ItemIndicator>
      </span>
    </Toolkit.Item>
  );
}
