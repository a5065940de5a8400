import { ToggleGroup as Toolkit } from 'radix-ui';
import type { ReactNode } from 'react';
import { cn } from '@/lib/utils/cn';
import { Ellipsis } from './Ellipsis';
import { Tooltip } from './Tooltip';
import { useArrowSelection } from './use-arrow-selection';

export interface SegmentOption<Value extends string> {
  value: Value;
  label: string;
  icon?: ReactNode;
  tooltip?: ReactNode;
  disabled?: boolean;
}

interface SegmentsFrame<Value extends string> {
  options: readonly SegmentOption<Value>[];
  /** Accessible name, unless `aria-labelledby` is given. */
  label?: string;
  'aria-labelledby'?: string;
  /** Number of columns. The options are then 32 px tiles with the icon at the left (shapes). */
  columns?: number;
  /** Shows only the icons; the labels become tooltips. */
  iconsOnly?: boolean;
  disabled?: boolean;
  className?: string;
}

export interface SegmentsProps<Value extends string> extends SegmentsFrame<Value> {
  value: Value;
  /** Always called with a value: the choice can't be cleared. */
  onValueChange: (value: Value) => void;
}

export interface MultiSegmentsProps<Value extends string> extends SegmentsFrame<Value> {
  /** In the order in which they were switched on. */
  value: readonly Value[];
  /** May be called with an empty list: the caller decides whether that counts. */
  onValueChange: (value: Value[]) => void;
}

/** Lets the user choose exactly one of a few values. */
export function Segments<Value extends string>({ value, onValueChange, options, ...frame }: SegmentsProps<Value>) {
  const arrows = useArrowSelection();
  return (
    <Toolkit.Root
      {...arrows}
      type="single"
      value={value}
      onValueChange={(next) => {
        const option = options.find((entry) => entry.value === next);
        if (option) onValueChange(option.value);
      }}
      {...frameProps(frame)}
    >
      {options.map((option) => (
        <Segment key={option.value} option={option} frame={frame} />
      ))}
    </Toolkit.Root>
  );
}

/** Lets the user choose any number of a few values. */
export function MultiSegments<Value extends string>({
  value,
  onValueChange,
  options,
  ...frame
}: MultiSegmentsProps<Value>) {
  return (
    <Toolkit.Root
      type="multiple"
      value={[...value]}
      onValueChange={(next) => {
        const known = next.map((entry) => options.find((option) => option.value === entry)?.value);
        onValueChange(known.filter((entry) => entry !== undefined));
      }}
      {...frameProps(frame)}
    >
      {options.map((option) => (
        <Segment
          key={option.value}
          option={option}
          frame={frame}
          className="hover:data-[state=on]:bg-primary-soft-hover data-[state=on]:bg-primary-soft data-[state=on]:text-primary"
        />
      ))}
    </Toolkit.Root>
  );
}

type Frame = Omit<SegmentsFrame<string>, 'options'>;

function frameProps({ label, columns, className, disabled, 'aria-labelledby': labelledBy }: Frame) {
  return {
    'aria-label': label,
    'aria-labelledby': labelledBy,
    disabled,
    style: columns ? { gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` } : undefined,
    className: cn(
      columns ? 'grid gap-1' : 'flex h-control min-w-0 gap-0.5 rounded-control bg-control p-0.5',
      className,
    ),
  };
}

interface SegmentProps {
  option: SegmentOption<string>;
  frame: Frame;
  className?: string;
}

function Segment({ option, frame: { columns, iconsOnly }, className }: SegmentProps) {
  return (
    <Tooltip content={option.tooltip ?? (iconsOnly ? option.label : undefined)}>
      <Toolkit.Item
        value={option.value}
        disabled={option.disabled}
        aria-label={iconsOnly ? option.label : undefined}
        className={cn(
          'flex min-w-0 flex-1 items-center justify-center gap-1.5 px-2.5 font-medium text-fg-muted text-ui transition-colors hover:text-fg disabled:pointer-events-none disabled:opacity-50 data-[state=on]:bg-control-press data-[state=on]:text-fg [&_svg]:size-4 [&_svg]:shrink-0',
          columns ? 'h-row justify-start gap-2 rounded-control bg-control hover:bg-control-hover' : 'rounded-chip',
          className,
        )}
      >
        {option.icon}
        {!iconsOnly && <Ellipsis>{option.label}</Ellipsis>}
      </Toolkit.Item>
    </Tooltip>
  );
}
