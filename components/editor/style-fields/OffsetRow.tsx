import { NumberField, Row } from '@/components/ui';
import type { PercentPoint } from '@/lib/generator/processing-options';

export interface OffsetRowProps {
  label: string;
  offset: Partial<PercentPoint> | undefined;
  onChange: (offset: PercentPoint) => void;
}

export function OffsetRow({ label, offset, onChange }: OffsetRowProps) {
  const { x = 0, y = 0 } = offset ?? {};
  const field = { min: -100, max: 100, className: 'w-18' };
  return (
    <Row label={label} labelClassName="w-auto min-w-23 flex-1">
      <NumberField
        {...field}
        label={`${label} X`}
        mark="X"
        value={x}
        onValueChange={(next) => onChange({ x: next, y })}
      />
      <NumberField
        {...field}
        label={`${label} Y`}
        mark="Y"
        value={y}
        onValueChange={(next) => onChange({ x, y: next })}
      />
    </Row>
  );
}
