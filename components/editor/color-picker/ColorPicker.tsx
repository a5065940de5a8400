import { memo } from 'react';
import { Popover, PopoverContent, PopoverTrigger } from '@/components/ui';
import { cn } from '@/lib/utils/cn';
import { hexaToRgba, setHexaAlpha } from '@/lib/utils/color';
import { Swatch } from '../Swatch';
import { PickerBody } from './PickerBody';
import { usePicker } from './use-picker';

export interface ColorPickerProps {
  /** `#RRGGBBAA`. */
  value: string;
  /** Called with `#RRGGBBAA`, in capitals, on every step of a drag. */
  onChange: (hexa: string) => void;
  showAlpha?: boolean;
  /** Opened by a button, or shown in a frame. */
  mode?: 'popover' | 'inline';
  /** Names the control when no visible label does. */
  label?: string;
  className?: string;
}

export const ColorPicker = memo(function ColorPicker({
  value: given,
  onChange,
  showAlpha = true,
  mode = 'popover',
  label,
  className,
}: ColorPickerProps) {
  // Styles from other programs may hold anything here.
  const value = typeof given === 'string' ? given : '';
  const picker = usePicker(value, onChange);
  const body = <PickerBody picker={picker} value={value} showAlpha={showAlpha} />;
  if (mode === 'inline') {
    return (
      <section aria-label={label} className={cn('rounded-card border border-line p-3 text-ui', className)}>
        {body}
      </section>
    );
  }
  return (
    <Popover onOpenChange={(open) => !open && picker.finishTyping()}>
      <PopoverTrigger
        aria-label={label && `${label}: ${picker.text}`}
        className={cn(
          'flex h-control w-full min-w-0 items-center gap-2 rounded-control bg-control px-1.5 text-fg text-ui transition-colors hover:bg-control-hover active:bg-control-press disabled:pointer-events-none disabled:opacity-50 data-[state=open]:bg-control-hover',
          className,
        )}
      >
        <Swatch fill={hexaToRgba(setHexaAlpha(value, picker.color.alpha))} />
        <span className="min-w-0 flex-1 truncate text-left font-mono text-meta">{picker.text}</span>
        {showAlpha && <span className="text-fg-faint tabular-nums">{picker.color.alpha}%</span>}
      </PopoverTrigger>
      <PopoverContent align="start" className="w-64">
        {body}
      </PopoverContent>
    </Popover>
  );
});
