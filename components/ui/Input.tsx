import type { ComponentProps, PointerEvent, ReactNode } from 'react';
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
  /** A row below the text, in the same frame: what is done with the text. */
  foot?: ReactNode;
}

export function TextArea({ invalid, foot, className, ...props }: TextAreaProps) {
  if (foot) {
    return (
      <div
        data-invalid={invalid || undefined}
        className={cn('cursor-text rounded-control', fieldLook)}
        onPointerDown={focusText}
      >
        <textarea
          aria-invalid={invalid || undefined}
          className={cn(
            'block w-full resize-none bg-transparent px-2.25 pt-1.75 text-ui outline-none placeholder:text-fg-faint disabled:opacity-50',
            className,
          )}
          {...props}
        />
        <div className="flex cursor-default items-center gap-2 p-1.75">{foot}</div>
      </div>
    );
  }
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

/** A press beside the text means the text, as in any field. */
function focusText(event: PointerEvent<HTMLDivElement>): void {
  if (event.target !== event.currentTarget) return;
  event.preventDefault();
  event.currentTarget.querySelector('textarea')?.focus();
}
