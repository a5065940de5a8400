// Reading a gradient's direction or centre from a point on its layer.
import {
  type BackgroundLayer,
  getVisibleBackgroundLayers,
  type ProcessingOptions,
} from '@/lib/generator/processing-options';

type Box = Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>;

/** The layer that has handles: the selected one, if it shows a gradient. */
export function findGradientLayer(
  options: ProcessingOptions,
  selectedId: string | null | undefined,
): BackgroundLayer | undefined {
  const layer = getVisibleBackgroundLayers(options).find(({ id }) => id === selectedId);
  return layer?.type === 'linear-gradient' || layer?.type === 'radial-gradient' ? layer : undefined;
}

/** The style with the gradient of `layer` pointing to, or centred at, a point of the window. */
export function aimGradient(
  options: ProcessingOptions,
  layer: BackgroundLayer,
  box: Box,
  x: number,
  y: number,
): ProcessingOptions {
  const change =
    layer.type === 'linear-gradient' ? { angle: readAngle(box, x, y) } : { position: readPosition(box, x, y) };
  // Layers from files may share an id: only the one under the pointer changes.
  const index = options.backgroundLayers.findIndex(({ id, visible }) => id === layer.id && visible !== false);
  return {
    ...options,
    backgroundLayers: options.backgroundLayers.map((other, at) => (at === index ? { ...other, ...change } : other)),
  };
}

/** Whole degrees, clockwise from the top. */
function readAngle({ left, top, width, height }: Box, x: number, y: number): number {
  const degrees = (Math.atan2(y - top - height / 2, x - left - width / 2) * 180) / Math.PI + 90;
  return Math.round(degrees < 0 ? degrees + 360 : degrees);
}

function readPosition({ left, top, width, height }: Box, x: number, y: number) {
  const percent = (part: number) => Math.min(100, Math.max(0, Math.round(part * 100)));
  return { x: percent((x - left) / width), y: percent((y - top) / height) };
}
