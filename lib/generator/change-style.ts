// Changes that agents make to a style with their tools. Shared by the host and pages.

import { isRecord, nonEmptyText } from '@/lib/utils/records';
import { readAgentColor } from '../utils/read-agent-color';
import {
  type BackgroundLayer,
  createDefaultProcessingOptions,
  ICON_SHAPES,
  LAYER_TYPES,
  mergeTypedFields,
  normalizeProcessingOptions,
  type PartialBackgroundLayer,
  type PartialProcessingOptions,
  type ProcessingOptions,
  SHADOW_TYPES,
} from './processing-options';
import { findExcess, MAX_STYLE_PARTS } from './style-limits';
import { ensureUniqueIds } from './unique-ids';

/** Patches come from agents and can contain anything. Values of the wrong type are ignored. */
export function mergeProcessingOptions(current: ProcessingOptions, given: unknown): ProcessingOptions {
  const patch = readColors(given);
  if (!isRecord(patch)) return current;
  const { iconShape, shadow, backgroundLayers: layers } = patch;
  refuseUnknown('shape', iconShape, ICON_SHAPES, [current.iconShape]);
  if (isRecord(shadow)) refuseUnknown('type of shadow', shadow.type, SHADOW_TYPES, [current.shadow.type]);
  if (Array.isArray(layers)) for (const layer of layers) refuseUnknownNames(layer, current);
  return complete(mergeTypedFields(current, patch), current);
}

/** Reads a complete style from an agent. Missing fields get their defaults. */
export const readStyle = (given: unknown): ProcessingOptions =>
  refuseExcess(normalizeProcessingOptions(isRecord(given) ? Object(readColors(given)) : null));

export function addBackgroundLayer(
  current: ProcessingOptions,
  layer: Readonly<Record<string, unknown>>,
  fallbackId: string,
): ProcessingOptions {
  refuseUnknownNames(layer, current);
  const [template] = createDefaultProcessingOptions().backgroundLayers;
  const id = nonEmptyText(layer.id) ?? fallbackId;
  const added = { ...template, ...Object(readColors(layer)), id } as PartialBackgroundLayer;
  const [normalized] = normalizeProcessingOptions({ backgroundLayers: [added] }).backgroundLayers;
  return withLayers(current, [...current.backgroundLayers, ...(normalized ? [normalized] : [])]);
}

/** An unknown id changes nothing. */
export function updateBackgroundLayer(
  current: ProcessingOptions,
  layerId: string,
  patch: Readonly<Record<string, unknown>>,
): ProcessingOptions {
  refuseUnknownNames(patch, current);
  const fields = Object(readColors(patch));
  const layers = current.backgroundLayers.map((layer) =>
    layer.id === layerId ? mergeTypedFields(layer, fields) : layer,
  );
  return withLayers(current, layers);
}

/** `orderedIds` is ordered from back to front. Layers that it doesn't contain follow in their old order. */
export function reorderBackgroundLayers(current: ProcessingOptions, orderedIds: readonly string[]): ProcessingOptions {
  const { backgroundLayers: layers } = current;
  const named = [...new Set(orderedIds)].flatMap((id) => layers.filter((layer) => layer.id === id));
  return withLayers(current, [...named, ...layers.filter((layer) => !named.includes(layer))]);
}

export function deleteBackgroundLayer(current: ProcessingOptions, layerId: string): ProcessingOptions {
  return withLayers(
    current,
    current.backgroundLayers.filter(({ id }) => id !== layerId),
  );
}

const withLayers = (current: ProcessingOptions, backgroundLayers: readonly BackgroundLayer[]): ProcessingOptions =>
  complete({ ...current, backgroundLayers }, current);

const complete = (style: PartialProcessingOptions, previous: ProcessingOptions): ProcessingOptions =>
  refuseExcess(ensureUniqueIds(normalizeProcessingOptions(style)), previous);

function refuseExcess(style: ProcessingOptions, previous?: ProcessingOptions): ProcessingOptions {
  const excess = findExcess(style, previous);
  if (excess) throw new Error(`A ${CONTAINERS[excess]} can have at most ${MAX_STYLE_PARTS} ${excess}.`);
  return style;
}

const CONTAINERS = { layers: 'style', stops: 'gradient' };

function refuseUnknownNames(layer: unknown, { backgroundLayers }: ProcessingOptions): void {
  if (!isRecord(layer)) return;
  const getExisting = (name: 'shape' | 'type') => backgroundLayers.map((existingLayer) => existingLayer[name]);
  refuseUnknown('shape', layer.shape, ICON_SHAPES, getExisting('shape'));
  refuseUnknown('type of layer', layer.type, LAYER_TYPES, getExisting('type'));
}

/** Unknown names would be drawn as something else, or not at all. Those that the style already has are accepted. */
function refuseUnknown(kind: string, name: unknown, known: readonly string[], existing: readonly string[]): void {
  if (typeof name !== 'string' || known.includes(name) || existing.includes(name)) return;
  throw new Error(`There is no ${kind} "${name}". Choose one of: ${known.join(', ')}.`);
}

/** Reads colours in all formats that agents use. Refuses invalid ones, which renderers would draw in black. */
function readColors(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(readColors);
  if (!isRecord(value)) return value;
  const members = Object.entries(value).map(([name, member]) => {
    if (name !== 'color' || typeof member !== 'string' || !member) return [name, readColors(member)] as const;
    const color = readAgentColor(member);
    if (!color) throw new Error(`"${member}" is not a valid color. Use the format #RRGGBBAA.`);
    return [name, color] as const;
  });
  return Object.fromEntries(members);
}
