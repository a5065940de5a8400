import { Segments, SliderRow } from '@/components/ui';
import { ICON_SHAPES, type IconShape } from '@/lib/generator/processing-options';
import { getShapePath } from '@/lib/generator/shapes';
import { changeShape, type RadiusMemory, type ShapeAndRadius } from './shape-memory';

export interface ShapeFieldsProps extends ShapeAndRadius {
  /** The key of this shape in `memory`. */
  id: string;
  memory: RadiusMemory;
  onChange: (next: ShapeAndRadius) => void;
  label: string;
  names: Readonly<Record<IconShape, string>>;
  radiusLabel: string;
}

export function ShapeFields({ id, memory, shape, radius, onChange, label, names, radiusLabel }: ShapeFieldsProps) {
  return (
    <>
      <Segments
        label={label}
        columns={2}
        className="mb-2"
        value={shape}
        onValueChange={(next) => onChange(changeShape(memory, id, { shape, radius }, next))}
        options={ICON_SHAPES.map((value) => ({ value, label: names[value], icon: <ShapeMark shape={value} /> }))}
      />
      {shape === 'rounded' && (
        <SliderRow
          label={radiusLabel}
          value={radius}
          max={50}
          unit="%"
          onChange={(next) => {
            memory.set(id, next);
            onChange({ shape, radius: next });
          }}
        />
      )}
    </>
  );
}

/** At this size the true squircle looks like a rounded square. */
const MARKS: Readonly<Record<IconShape, string>> = {
  square: getShapePath('square'),
  rounded: getShapePath('rounded', 16),
  circle: getShapePath('circle'),
  squircle: 'M 0 0.5 C 0 0.1 0.1 0 0.5 0 S 1 0.1 1 0.5 S 0.9 1 0.5 1 S 0 0.9 0 0.5 Z',
};

function ShapeMark({ shape }: { shape: IconShape }) {
  return (
    <svg viewBox="0 0 16 16" fill="none" stroke="currentColor" strokeWidth={1.5} aria-hidden="true">
      <path transform="translate(2 2) scale(12)" vectorEffect="non-scaling-stroke" d={MARKS[shape]} />
    </svg>
  );
}
