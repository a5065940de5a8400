import type { ComponentProps, ReactNode } from 'react';
import { cn } from '@/lib/utils/cn';
import { fieldLook } from './look';

export interface InputProps extends Omit<ComponentProps<'input'>, 'size' | 'prefix'> {
  /** 28 px in panels, 32 px in dialogs. */
  size?: 'md' | 'lg';
  invalid?: boolean;
  /** Shown inside the field, before and after the text: an icon, a unit, a button. */
  start?: ReactNode;
  end?: ReactNode;
  /** Classes of the text itself; `className` styles the frame. */
  inputClassName?: string;
}

export function Input({ size = 'md', invalid, start, end, className, inputClassName, ...props }: InputProps) {
  return (
    <span
      data-invalid={invalid || undefined}
      className={cn(
        'flex min-w-0 items-center gap-1.5 rounded-control px-2.25 text-ui',
        size === 'lg' ? 'h-control-lg text-body' : 'h-control',
        fieldLook,
        className,
      )}
    >
      {start}
      <input
        aria-invalid={invalid || undefined}
        className={cn('min-w-0 flex-1 bg-transparent outline-none placeholder:text-fg-faint', inputClassName)}
        {...props}
      />
      {end}
    </span>
  );
}

export interface TextAreaProps extends ComponentProps<'textarea'> {
  invalid?: boolean;
}

export function TextArea({ invalid, className, ...props }: TextAreaProps) {
  return (
    <textarea
      aria-invalid={invalid || undefined}
      data-invalid={invalid || undefined}
      className={cn(
        'block w-full resize-none rounded-control px-2.25 py-1.75 text-ui outline-none disabled:pointer-events-none disabled:opacity-50',
        fieldLook,
        className,
      )}
      {...props}
    />
  );
}
