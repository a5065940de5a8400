import {
  type BackgroundLayer,
  createDefaultBackgroundLayer,
  getVisibleBackgroundLayers,
  normalizeProcessingOptions,
  type ProcessingOptions,
} from '../processing-options';
import { needsOpaqueBackground } from './preset-groups';

const OPAQUE_FILL = '#FFFFFFFF';

/** The style as the platform can show it: with something behind the icon where transparency isn't allowed. */
export function normalizeProcessingOptionsForPreset(preset: string, options: ProcessingOptions): ProcessingOptions {
  if (!needsOpaqueBackground(preset)) return options;
  const copy = structuredClone(normalizeProcessingOptions(options));
  return { ...copy, backgroundLayers: getOpaqueLayers(options, copy.backgroundLayers) };
}

function getOpaqueLayers(options: ProcessingOptions, copies: readonly BackgroundLayer[]): BackgroundLayer[] {
  if (getVisibleBackgroundLayers(options).some(showsColor)) {
    // A transparent default layer would cut the icon to its shape and leave the corners open.
    return copies.map((layer) => (isTransparentDefault(layer) ? createOpaqueLayer(OPAQUE_FILL) : layer));
  }
  const fill = pickFillColor(options);
  return [createOpaqueLayer(isTransparent(fill) ? OPAQUE_FILL : fill)];
}

function createOpaqueLayer(color: string): BackgroundLayer {
  return {
    ...createDefaultBackgroundLayer('preset-opaque-background'),
    color,
    offset: { x: 0, y: 0 },
    clipIcon: false,
  };
}

function isTransparentDefault({ id, type, margin, color }: BackgroundLayer): boolean {
  return id === 'default' && type === 'solid' && margin === 0 && isTransparent(color);
}

function pickFillColor(options: ProcessingOptions): string {
  const layer = getVisibleBackgroundLayers(options)[0] ?? options.backgroundLayers[0];
  if (layer?.type === 'solid' && layer.color) return layer.color;
  return layer?.stops?.[0]?.color ?? OPAQUE_FILL;
}

function showsColor({ type, color, stops = [] }: BackgroundLayer): boolean {
  return type === 'solid' ? !isTransparent(color) : stops.some((stop) => !isTransparent(stop.color));
}

function isTransparent(color: string | undefined): boolean {
  return !color || /^#?[\da-f]{6}00/i.test(color.trim());
}
