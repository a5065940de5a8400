// Finds, changes and describes the background layers of the agent's preview.
import {
  type BackgroundLayer,
  type GradientStop,
  ICON_SHAPES,
  type IconShape,
  sortGradientStops,
} from '../generator/processing-options';
import { readAgentColor } from '../utils/read-agent-color';
import { isRecord } from '../utils/records';
import type { AgentPreviewState } from './preview-state';
import type { AgentToolOutcome, ToolArguments } from './records';

const BLACK = '#000000FF';
const WHITE = '#FFFFFFFF';

const TYPES: ReadonlyMap<unknown, BackgroundLayer['type']> = new Map([
  ['solid', 'solid'],
  ['linear', 'linear-gradient'],
  ['linear-gradient', 'linear-gradient'],
  ['radial', 'radial-gradient'],
  ['radial-gradient', 'radial-gradient'],
]);

/** Clamps a number to its bounds. Undefined for any other value. */
export const readNumber = (value: unknown, min: number, max: number): number | undefined =>
  isNumber(value) ? Math.min(max, Math.max(min, value)) : undefined;

export const isNumber = (value: unknown): value is number => typeof value === 'number' && !Number.isNaN(value);

export const readShape = (value: unknown): IconShape | undefined => ICON_SHAPES.find((shape) => shape === value);

export interface LayerTargetOptions {
  /** When no layer is named, target the selected one instead of the first. */
  readonly fallbackToSelected?: boolean;
  /** When the named layer doesn't exist, return -1 instead of targeting another one. */
  readonly strictExplicitTarget?: boolean;
}

/** The index of the target layer in the stack, or -1. Tools count layers from 1. */
export function resolveBackgroundLayerIndex(
  { backgroundLayers, selectedBackgroundLayerId }: AgentPreviewState,
  { layerId, layerIndex }: ToolArguments,
  { fallbackToSelected = true, strictExplicitTarget = false }: LayerTargetOptions = {},
): number {
  const findLayer = (wanted: unknown) => backgroundLayers.findIndex(({ id }) => id === wanted);
  const named = typeof layerId === 'string' ? findLayer(layerId) : -1;
  if (named >= 0) return named;
  if (isNumber(layerIndex)) {
    const index = Math.max(0, Math.floor(layerIndex) - 1);
    if (index < backgroundLayers.length) return index;
  }
  if (strictExplicitTarget && (typeof layerId === 'string' || isNumber(layerIndex))) return -1;
  const selected = fallbackToSelected ? findLayer(selectedBackgroundLayerId) : -1;
  if (selected >= 0) return selected;
  return backgroundLayers.length > 0 ? 0 : -1;
}

export function applyBackgroundLayerPatch(layer: BackgroundLayer, args: ToolArguments): BackgroundLayer {
  const { color: ownColor, stops: _stops, angle: ownAngle, position: ownPosition, ...shared } = layer;
  const type = TYPES.get(args.type) ?? layer.type;
  const offsetX = readNumber(args.offsetX, -100, 100);
  const offsetY = readNumber(args.offsetY, -100, 100);
  const offset =
    offsetX === undefined && offsetY === undefined
      ? layer.offset
      : { x: offsetX ?? layer.offset?.x ?? 0, y: offsetY ?? layer.offset?.y ?? 0 };
  const patched = {
    ...shared,
    type,
    shape: readShape(args.shape) ?? layer.shape,
    borderRadius: readNumber(args.borderRadius, 0, 100) ?? layer.borderRadius,
    margin: readNumber(args.margin, 0, 100) ?? layer.margin,
    rotation: readNumber(args.rotation, -360, 360) ?? layer.rotation,
    clipIcon: typeof args.clipIcon === 'boolean' ? args.clipIcon : layer.clipIcon,
    ...(offset && { offset }),
  };
  const start = readAgentColor(args.color) ?? (ownColor || undefined);
  if (type === 'solid') return { ...patched, color: start ?? '#00000000' };
  // Gradients are drawn from their stops, but the record requires a colour.
  const color = '';
  const stops = chooseStops(layer, type, args, start);
  if (type === 'linear-gradient') {
    return { ...patched, color, stops, angle: readNumber(args.angle, 0, 360) ?? ownAngle ?? 90 };
  }
  const position = {
    x: readNumber(args.positionX, 0, 100) ?? ownPosition?.x ?? 50,
    y: readNumber(args.positionY, 0, 100) ?? ownPosition?.y ?? 50,
  };
  return { ...patched, color, stops, position };
}

function chooseStops(
  layer: BackgroundLayer,
  type: BackgroundLayer['type'],
  args: ToolArguments,
  start: string | undefined,
): readonly GradientStop[] {
  const given = readStops(args.stops);
  if (given.length > 0) return given;
  const end = readAgentColor(args.endColor);
  if (start && end) return [createStop(start, 0), createStop(end, 100)];
  if (layer.stops?.length && type === layer.type) return layer.stops;
  return [createStop(start ?? BLACK, 0), createStop(end ?? WHITE, 100)];
}

function readStops(value: unknown): readonly GradientStop[] {
  if (!Array.isArray(value)) return [];
  const stops = value
    .filter(isRecord)
    .map(({ color, position }, index) =>
      createStop(
        readAgentColor(color) ?? (index === 0 ? BLACK : WHITE),
        readNumber(position, 0, 100) ?? (index === 0 ? 0 : 100),
      ),
    );
  return sortGradientStops(stops);
}

const createStop = (color: string, position: number): GradientStop => ({
  id: `stop-${crypto.randomUUID()}`,
  color,
  position,
});

/** The tool result that describes the layer stack to the agent. */
export function describeBackgroundLayers(
  message: string,
  { backgroundLayers, selectedBackgroundLayerId }: AgentPreviewState,
): AgentToolOutcome {
  const layers = backgroundLayers.map((layer, index) => ({
    id: layer.id,
    index: index + 1,
    selected: layer.id === selectedBackgroundLayerId,
    type: layer.type,
    shape: layer.shape,
    borderRadius: layer.borderRadius,
    clipIcon: layer.clipIcon,
    margin: layer.margin,
    rotation: layer.rotation,
    offset: { x: layer.offset?.x ?? 0, y: layer.offset?.y ?? 0 },
    color: layer.color || undefined,
    angle: layer.angle,
    position: layer.position,
    stops: layer.stops?.map(({ color, position }) => ({ color, position })),
  }));
  return { success: true, result: { message, selectedLayerId: selectedBackgroundLayerId, layers } };
}
