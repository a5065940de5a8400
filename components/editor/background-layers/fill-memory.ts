// Remembers a layer's fill for each type, and restores it when the layer returns to that type.
import type { BackgroundLayer, GradientStop, PercentPoint } from '@/lib/generator/processing-options';
import { createRandomToken } from '@/lib/utils/random-token';

export type FillType = BackgroundLayer['type'];
export type Fill = Pick<BackgroundLayer, 'type' | 'color' | 'stops' | 'angle' | 'position'>;

export interface FillMemory {
  readonly solid?: { readonly color: string };
  readonly 'linear-gradient'?: { readonly stops: readonly GradientStop[]; readonly angle: number };
  readonly 'radial-gradient'?: { readonly stops: readonly GradientStop[]; readonly position: PercentPoint };
}

export const BLACK = '#000000FF';
const WHITE = '#FFFFFFFF';
/** Stored as the colour of gradients. */
const NO_COLOR = '#00000000';
const CENTER: PercentPoint = { x: 50, y: 50 };

export function rememberFill(memory: FillMemory, layer: Fill): FillMemory {
  const { color, stops = [], angle, position = CENTER } = layer;
  switch (layer.type) {
    case 'solid':
      return { ...memory, solid: { color: color || BLACK } };
    case 'linear-gradient':
      return { ...memory, 'linear-gradient': { stops, angle: angle || 90 } };
    case 'radial-gradient':
      return { ...memory, 'radial-gradient': { stops, position } };
  }
}

/** Returns the complete new fill, in which the fields of other types are cleared. */
export function changeFillType(layer: Fill, type: FillType, memory: FillMemory): Fill {
  const none = { type, color: NO_COLOR, stops: undefined, angle: undefined, position: undefined };
  const first = layer.color || memory.solid?.color || BLACK;
  switch (type) {
    case 'solid':
      return { ...none, color: memory.solid?.color ?? first };
    case 'linear-gradient':
      return { ...none, ...(memory[type] ?? { stops: createStops(first), angle: 90 }) };
    case 'radial-gradient':
      return { ...none, ...(memory[type] ?? { stops: createStops(first), position: CENTER }) };
  }
}

function createStops(first: string): GradientStop[] {
  return [
    { id: createRandomToken(), color: first, position: 0 },
    { id: createRandomToken(), color: WHITE, position: 100 },
  ];
}
