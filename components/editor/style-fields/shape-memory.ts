import type { IconShape } from '@/lib/generator/processing-options';

export interface ShapeAndRadius {
  readonly shape: IconShape;
  /** Percent; 0 unless the shape is rounded. */
  readonly radius: number;
}

/** The last corner radius of the icon and of each layer that was rounded, by id. */
export type RadiusMemory = Map<string, number>;

const DEFAULT_RADIUS = 20;

/** Returns the new shape with its radius. An icon or layer that was rounded before gets its radius back. */
export function changeShape(memory: RadiusMemory, id: string, last: ShapeAndRadius, shape: IconShape): ShapeAndRadius {
  if (last.shape === 'rounded' && shape !== 'rounded') memory.set(id, last.radius);
  return { shape, radius: shape === 'rounded' ? (memory.get(id) ?? DEFAULT_RADIUS) : 0 };
}
