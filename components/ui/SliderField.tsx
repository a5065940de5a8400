import type { ReactNode } from 'react';
import { Ellipsis } from './Ellipsis';
import { Row } from './Panel';
import { Slider } from './Slider';

interface SliderFieldProps {
  label: string;
  value: number;
  onChange: (value: number) => void;
  /** Called once, at the end of a drag or key press. */
  onCommit?: (value: number) => void;
  min?: number;
  max: number;
  step?: number;
  /** The value that changes nothing, when it isn't 0. */
  neutral?: number;
  disabled?: boolean;
}

export interface SliderRowProps extends SliderFieldProps {
  unit?: string;
  className?: string;
  labelClassName?: string;
  /** An input field that replaces the plain number. */
  children?: ReactNode;
}

/** Label, slider and value side by side. */
export function SliderRow({
  label,
  unit,
  className,
  labelClassName,
  children,
  onChange,
  onCommit,
  ...slider
}: SliderRowProps) {
  return (
    <Row label={label} className={className} labelClassName={labelClassName}>
      <Slider label={label} onValueChange={onChange} onValueCommit={onCommit} {...slider} />
      {children ?? <Readout className="w-15 pr-1.75" value={slider.value} unit={unit} />}
    </Row>
  );
}

/** Half a row wide: the value above the slider. */
export function SliderTile({
  label,
  children,
  onChange,
  onCommit,
  ...slider
}: SliderFieldProps & { children?: ReactNode }) {
  return (
    <div className="min-w-0">
      <div className="flex h-6.5 items-center justify-between gap-2">
        <Ellipsis className="text-fg-muted">{label}</Ellipsis>
        {children ?? <Readout value={slider.value} />}
      </div>
      <Slider label={label} onValueChange={onChange} onValueCommit={onCommit} className="flex-none" {...slider} />
    </div>
  );
}

export function Readout({
  value,
  unit,
  className = '',
}: {
  value: number | string;
  unit?: string;
  className?: string;
}) {
  return (
    <span className={`shrink-0 text-right tabular-nums ${className}`}>
      {value}
      {unit && <span className="text-fg-faint">{unit}</span>}
    </span>
  );
}
