import type { ReactNode, SyntheticEvent } from 'react';
import { Button, type ButtonProps } from '@/components/ui';
import { cn } from '@/lib/utils/cn';

export interface ToolbarButtonProps extends Omit<ButtonProps, 'children'> {
  readonly label: string;
  /** Keeps its label in a narrow toolbar. */
  readonly keepsLabel?: boolean;
  /** Shown after the label. */
  readonly end?: ReactNode;
}

/** A button that shows only its icon in a narrow toolbar, with the label as its tooltip. */
export function ToolbarButton({ label, keepsLabel = false, end, className, ...props }: ToolbarButtonProps) {
  const explain = ({ currentTarget: button }: SyntheticEvent<HTMLButtonElement>) => {
    const words = button.querySelector<HTMLElement>('[data-words]');
    button.title = words && words.offsetWidth > 1 ? '' : label;
  };
  return (
    <Button
      variant="ghost"
      onPointerEnter={explain}
      onFocus={explain}
      className={cn('aria-pressed:bg-primary-soft aria-pressed:text-primary', className)}
      {...props}
    >
      <span data-words className={cn(!keepsLabel && '@max-xl:sr-only')}>
        {label}
      </span>
      {end}
    </Button>
  );
}
