/*
 * Tests the built-in catalogue, the parser for catalogues from the service and the choice of a
 * model from a list. The built-in catalogue serves as the valid sample: it must pass the parser
 * unchanged, and the other cases damage one entry of it and look at what is left. The parser is
 * expected to drop the smallest named part that is wrong, a whole list or a single default, and
 * not to throw.
 */
import { describe, expect, it } from 'vitest';
import { chooseCatalogModelId, getBuiltInAiModelCatalog } from './model-catalog';
import type { AiModelKind } from './model-types';
import { parseAiModelCatalog } from './parse-model-catalog';

/** The built-in catalogue with changed fields in the last entry of one list. */
function withChange(kind: AiModelKind, fields: object): Record<string, unknown> {
  const catalog = getBuiltInAiModelCatalog();
  const list = catalog[kind];
  // Converted to JSON and back, like the service's response: fields set to undefined are dropped.
  return JSON.parse(JSON.stringify({ ...catalog, [kind]: [...list.slice(0, -1), { ...list.at(-1), ...fields }] }));
}

describe('getBuiltInAiModelCatalog', () => {
  it('passes the checks for catalogues from the service', () => {
    const catalog = getBuiltInAiModelCatalog();
    const { generation, edit, vectorize, segmentation, upscale } = catalog;
    const lists = [generation, edit, vectorize, segmentation, upscale];
    // The order is generation, edit, vectorize, segmentation, upscale. Retired models are in the
    // tables but not counted here, so upscale has 4 and not 5.
    expect(lists.map((list) => list.length)).toEqual([22, 20, 1, 1, 4]);
    expect(parseAiModelCatalog(JSON.parse(JSON.stringify(catalog)))).toEqual(catalog);
    expect(JSON.stringify(catalog)).not.toContain('replicateId');
  });
});

describe('parseAiModelCatalog', () => {
  // The fields replace those of the last entry. The id nanobanana-2.1 is wrong only because the
  // first entry already has it, and defaultLayers 9 because maxLayers is 8. Fields set to
  // undefined stand for missing ones. An empty scaleFactors fails while the entry still has the
  // default "2".
  it.each<[AiModelKind, object]>([
    ['generation', { costMultiplier: -1 }],
    ['generation', { costMultiplier: '1' }],
    ['generation', { hasDynamicPricing: undefined }],
    ['generation', { maxReferenceImages: null }],
    ['generation', { id: ' padded' }],
    ['generation', { id: 'nanobanana-2.1' }],
    ['generation', { name: '  ' }],
    ['edit', { maxInputImages: 0.5 }],
    ['edit', { outputFormats: ['png', 1] }],
    ['vectorize', { provider: 'other' }],
    ['vectorize', { outputFormat: 'png' }],
    ['segmentation', { minLayers: 0 }],
    ['segmentation', { defaultLayers: 9 }],
    ['upscale', { maxInputResolution: undefined }],
    ['upscale', { defaultScaleFactor: undefined }],
    ['upscale', { scaleFactors: [] }],
  ])('drops only the %s list for an entry with %o', (kind, fields) => {
    const { [kind]: _, ...others } = getBuiltInAiModelCatalog();
    expect(parseAiModelCatalog(withChange(kind, fields))).toEqual(others);
  });

  // Unknown fields are kept, and so is a limit of 1.5 images, whereas 0.5 is rejected above.
  it.each<[AiModelKind, object]>([
    ['generation', { description: '', addedLater: true }],
    ['edit', { maxInputImages: 1.5, outputFormats: [] }],
    ['upscale', { scaleFactors: null, defaultScaleFactor: null, maxInputResolution: null }],
  ])('keeps the %s list unchanged with %j', (kind, fields) => {
    const sent = withChange(kind, fields);
    expect(parseAiModelCatalog(sent)).toEqual(sent);
  });

  it('never brings back retired models', () => {
    const [first, second] = getBuiltInAiModelCatalog().generation;
    const retired = { ...first, id: 'gpt-image-2' };
    // A retired entry is removed alone, and the rest of the list stays.
    expect(parseAiModelCatalog({ generation: [retired, second] })).toEqual({ generation: [second] });
    // A list with nothing left is omitted instead of being returned empty.
    expect(parseAiModelCatalog({ generation: [retired] })).toEqual({});
    // The repeated id spoils the whole list even though it is retired, so duplicates count before
    // retired entries are taken out.
    expect(parseAiModelCatalog({ generation: [retired, retired, second] })).toEqual({});
    const defaults = { generation: 'gpt-image-2', edit: 'gpt-image-2.6-flare', other: 'x' };
    expect(parseAiModelCatalog({ defaults })).toEqual({ defaults: { edit: 'gpt-image-2.6-flare' } });
  });

  // A version of the wrong type and defaults given as an array are dropped. An unfamiliar version
  // number such as 7 is kept.
  it.each([
    [null, {}],
    [[], {}],
    ['text', {}],
    [{ schemaVersion: '1', defaults: [] }, {}],
    [
      { schemaVersion: 7, defaults: {} },
      { schemaVersion: 7, defaults: {} },
    ],
  ])('turns %j into %j', (body, catalog) => {
    expect(parseAiModelCatalog(body)).toEqual(catalog);
  });
});

it.each([
  ['b', 'c', 'b'],
  ['x', 'c', 'c'],
  [null, 'x', 'a'],
])('from a, b and c, with %s selected and %s as the default, chooses %s', (current, preferred, chosen) => {
  const models = [{ id: 'a' }, { id: 'b' }, { id: 'c' }];
  expect(chooseCatalogModelId(current, models, preferred)).toBe(chosen);
  // With an empty list there is no fallback, whatever is selected or preferred.
  expect(chooseCatalogModelId(current, [], preferred)).toBeUndefined();
});
