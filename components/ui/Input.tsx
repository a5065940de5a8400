import type { ComponentProps, MouseEvent, ReactNode } from 'react';
import { cn } from '@/lib/utils/cn';
import { fieldLook } from './look';

export interface InputProps extends Omit<ComponentProps<'input'>, 'size' | 'prefix'> {
  /** 28 px in panels, 32 px in dialogs. */
  size?: 'md' | 'lg';
  invalid?: boolean;
  /** Shown inside the field, before and after the text: an icon, a unit, a button. */
  start?: ReactNode;
  end?: ReactNode;
  /** Classes of the input element; `className` styles the frame. */
  inputClassName?: string;
}

export function Input({ size = 'md', invalid, start, end, className, inputClassName, ...props }: InputProps) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard reaches the text itself
    <span
      data-invalid={invalid || undefined}
      onMouseDown={focusText}
      className={cn(
        'flex min-w-0 cursor-text items-center gap-1.5 rounded-control px-2.25 text-ui',
        size === 'lg' ? 'h-control-lg text-body' : 'h-control',
        fieldLook,
        className,
      )}
    >
      {start}
      <input
        aria-invalid={invalid || undefined}
        className={cn(
          '-my-1 min-w-0 flex-1 bg-transparent py-1 outline-none placeholder:text-fg-faint',
          inputClassName,
        )}
        // Scrolling over a focused number field would change its value.
        onWheel={props.type === 'number' ? ({ currentTarget }) => currentTarget.blur() : undefined}
        {...props}
      />
      {end}
    </span>
  );
}

/** A press on the frame or the unit focuses the text field, with the cursor at the nearer end. */
function focusText(event: MouseEvent<HTMLElement>): void {
  const text = event.currentTarget.querySelector<HTMLInputElement | HTMLTextAreaElement>('input, textarea');
  if (!text || event.button !== 0 || !(event.target instanceof Element)) return;
  if (event.target.closest('input, textarea, button, a')) return;
  event.preventDefault();
  if (document.activeElement === text) return;
  text.focus();
  // Some fields select their whole text on focus, and some input types have no text selection.
  if (text.selectionStart === null || text.selectionStart !== text.selectionEnd) return;
  const end = event.clientX > text.getBoundingClientRect().left ? text.value.length : 0;
  text.setSelectionRange(end, end);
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

export interface TextBoxProps extends ComponentProps<'textarea'> {
  /** A row below the text, inside the same frame, for actions on the text. */
  footer: ReactNode;
}

/** A multi-line text field with a footer. `className` styles the text. */
export function TextBox({ footer, className, ...props }: TextBoxProps) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard reaches the text itself
    <div className={cn('cursor-text rounded-control', fieldLook)} onMouseDown={focusText}>
      <textarea
        className={cn(
          'block w-full resize-none bg-transparent px-2.25 pt-1.75 text-ui outline-none placeholder:text-fg-faint disabled:opacity-50',
          className,
        )}
        {...props}
      />
      <div className="flex cursor-default items-center gap-2 p-1.75">{footer}</div>
    </div>
  );
}
