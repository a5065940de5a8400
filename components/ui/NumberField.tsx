import { type ComponentProps, type KeyboardEvent, useState } from 'react';
import { cn } from '@/lib/utils/cn';
import { Input } from './Input';
import { applyLimits, type NumberRules, readNumber } from './number-rules';

export interface NumberFieldProps
  extends NumberRules,
    Omit<ComponentProps<'input'>, 'value' | 'defaultValue' | 'onChange' | 'min' | 'max' | 'step' | 'size' | 'type'> {
  value: number;
  /** Called when typing or an arrow key changes the number, with the limits applied. */
  onValueChange: (value: number) => void;
  /** Accessible name, when no `Label` points here. */
  label?: string;
  /** A letter shown before the number, such as "X". */
  mark?: string;
  /** Such as "%", "°" or "px". */
  unit?: string;
  /** Step of the arrow keys; ten times as much with Shift. */
  step?: number;
  invalid?: boolean;
}

/** A field for whole numbers. Without `min` and `max`, any number is accepted. */
export function NumberField({
  value,
  onValueChange,
  label,
  mark,
  unit,
  min,
  max,
  outOfRange,
  notANumber,
  step = 1,
  className,
  onKeyDown,
  onBlur,
  onFocus,
  ...props
}: NumberFieldProps) {
  const rules = { min, max, outOfRange, notANumber };
  /** The text being typed and its value. Shown until the field loses the focus or the value changes elsewhere. */
  const [draft, setDraft] = useState<{ readonly text: string; readonly value: number } | null>(null);
  const type = (text: string) => {
    const next = readNumber(text, rules) ?? value;
    setDraft({ text, value: next });
    if (next !== value) onValueChange(next);
  };
  const handleKey = (event: KeyboardEvent<HTMLInputElement>) => {
    onKeyDown?.(event);
    if (event.defaultPrevented) return;
    if (event.key === 'Enter') event.currentTarget.blur();
    const direction = event.key === 'ArrowUp' ? 1 : event.key === 'ArrowDown' ? -1 : 0;
    if (direction === 0) return;
    event.preventDefault();
    const next = applyLimits(value + direction * step * (event.shiftKey ? 10 : 1), rules);
    if (event.currentTarget.value === String(next)) return;
    // Entered as if it were typed, so that the undo key reverts it.
    event.currentTarget.select();
    document.execCommand('insertText', false, String(next));
  };

  return (
    <Input
      {...props}
      type="text"
      inputMode="numeric"
      autoComplete="off"
      role="spinbutton"
      aria-label={label}
      aria-valuenow={value}
      aria-valuemin={min}
      aria-valuemax={max}
      value={draft?.value === value ? draft.text : String(value)}
      onChange={({ target, nativeEvent }) => {
        // Text that an input method is still composing isn't read yet.
        if (nativeEvent instanceof InputEvent && nativeEvent.isComposing) setDraft({ text: target.value, value });
        else type(target.value);
      }}
      onCompositionEnd={({ currentTarget }) => type(currentTarget.value)}
      onKeyDown={handleKey}
      onFocus={(event) => {
        event.currentTarget.select();
        onFocus?.(event);
      }}
      // Text selected by a tap has handles and a menu that cover other fields. Text selected by a script has neither.
      onClick={({ currentTarget: field }) => field.setSelectionRange(field.selectionStart, field.selectionEnd)}
      onBlur={(event) => {
        setDraft(null);
        onBlur?.(event);
      }}
      start={mark && <span className="text-fg-faint">{mark}</span>}
      end={unit && <span className="text-fg-faint">{unit}</span>}
      className={cn('h-6.5 w-15 shrink-0 gap-[3px] px-1.75', className)}
      inputClassName="text-right tabular-nums"
    />
  );
}
