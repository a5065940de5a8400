import type { ProcessingOptions } from './processing-options';

/** Of layers, and of the stops in a gradient. More are too much for a page, which would end with the work in it. */
export const MAX_STYLE_PARTS = 600;
/** In all gradients together. */
const MAX_STOPS = 10 * MAX_STYLE_PARTS;

/** Several times what the largest styles take. With more, pages are busy for seconds, or end. */
const MAX_SETTINGS_LENGTH = 2_000_000;

/** A style with its platforms and sizes. */
export const isTooLarge = (settings: object): boolean => JSON.stringify(settings).length > MAX_SETTINGS_LENGTH;

const countStops = (layers: ProcessingOptions['backgroundLayers']) =>
  layers.reduce((sum, { stops = [] }) => sum + stops.length, 0);

/** What a style has too many of. Those that it had before a change may stay: else nobody could take some away. */
export function findExcess(
  { backgroundLayers }: ProcessingOptions,
  former?: ProcessingOptions,
): 'layers' | 'stops' | undefined {
  const known = former?.backgroundLayers ?? [];
  if (backgroundLayers.length > Math.max(MAX_STYLE_PARTS, known.length)) return 'layers';
  if (countStops(backgroundLayers) > Math.max(MAX_STOPS, countStops(known))) return 'stops';
  const stopCounts = new Map(known.map(({ id, stops }) => [id, stops?.length ?? 0]));
  const isLong = ({ id, stops = [] }: ProcessingOptions['backgroundLayers'][number]) =>
    stops.length > Math.max(MAX_STYLE_PARTS, stopCounts.get(id) ?? 0);
  return backgroundLayers.some(isLong) ? 'stops' : undefined;
}
