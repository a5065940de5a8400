import type { ProcessingOptions } from './processing-options';

/** The limit for layers, and for the stops of one gradient. More could crash the page, and lose the user's work. */
export const MAX_STYLE_PARTS = 600;
/** The limit for the stops of all gradients together. */
const MAX_STOPS = 10 * MAX_STYLE_PARTS;

/** Several times the size of the largest realistic styles. Longer settings block the page for seconds, or crash it. */
const MAX_SETTINGS_LENGTH = 2_000_000;

/** `settings` contains a style, its platforms and sizes. */
export const isTooLarge = (settings: object): boolean => JSON.stringify(settings).length > MAX_SETTINGS_LENGTH;

const countStops = (layers: ProcessingOptions['backgroundLayers']) =>
  layers.reduce((sum, { stops = [] }) => sum + stops.length, 0);

/** Returns what a style has too many of. Accepts an earlier excess because users couldn't reduce it otherwise. */
export function findExcess(
  { backgroundLayers }: ProcessingOptions,
  previous?: ProcessingOptions,
): 'layers' | 'stops' | undefined {
  const known = previous?.backgroundLayers ?? [];
  if (backgroundLayers.length > Math.max(MAX_STYLE_PARTS, known.length)) return 'layers';
  if (countStops(backgroundLayers) > Math.max(MAX_STOPS, countStops(known))) return 'stops';
  const stopCounts = new Map(known.map(({ id, stops }) => [id, stops?.length ?? 0]));
  const isLong = ({ id, stops = [] }: ProcessingOptions['backgroundLayers'][number]) =>
    stops.length > Math.max(MAX_STYLE_PARTS, stopCounts.get(id) ?? 0);
  return backgroundLayers.some(isLong) ? 'stops' : undefined;
}
