import { type ComponentProps, type KeyboardEvent, useState } from 'react';
import { cn } from '@/lib/utils/cn';
import { Input } from './Input';
import { applyLimits, type NumberRules, readNumber } from './number-rules';

export interface NumberFieldProps
  extends NumberRules,
    Omit<ComponentProps<'input'>, 'value' | 'defaultValue' | 'onChange' | 'min' | 'max' | 'step' | 'size' | 'type'> {
  value: number;
  /** Called for each entry that stands for a number, with the limits applied. */
  onValueChange: (value: number) => void;
  /** Accessible name, when no `Label` points here. */
  label?: string;
  /** A letter before the number, "X". */
  mark?: string;
  /** "%", "°", "px". */
  unit?: string;
  /** What the arrow keys add; ten times as much with Shift. */
  step?: number;
  invalid?: boolean;
}

/** Whole numbers. Without `min` and `max` any number is taken as typed. */
export function NumberField({
  value,
  onValueChange,
  label,
  mark,
  unit,
  min,
  max,
  outside,
  badText,
  step = 1,
  className,
  onKeyDown,
  onBlur,
  onFocus,
  ...props
}: NumberFieldProps) {
  const rules = { min, max, outside, badText };
  /** What is typed, with the value that it has led to: it stays until the field is left or that value changes elsewhere. */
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
    setDraft(null);
    const next = applyLimits(value + direction * step * (event.shiftKey ? 10 : 1), rules);
    if (next !== value) onValueChange(next);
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
        // What an input method still puts together is left to it.
        if (nativeEvent instanceof InputEvent && nativeEvent.isComposing) setDraft({ text: target.value, value });
        else type(target.value);
      }}
      onCompositionEnd={({ currentTarget }) => type(currentTarget.value)}
      onKeyDown={handleKey}
      onFocus={(event) => {
        event.currentTarget.select();
        onFocus?.(event);
      }}
      // A finger's tap gives what is selected handles and a menu, over the fields around. A script's selection has none.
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
