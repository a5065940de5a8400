/*
 * Checks that the tables, series and id helpers agree with each other. The counts and positions
 * are written out, so adding or retiring a model means updating them. The cases below the tables
 * cover names, current ids and stored choices, including ids that no table knows.
 */
import { describe, expect, it } from 'vitest';
import { AI_EDIT_MODELS } from './edit-models';
import { AI_GENERATION_MODELS } from './generation-models';
import { AI_UPSCALE_MODELS } from './image-tool-models';
import { getAiModelDisplayName, getEditModelIds, getGenerationModelIds, getUpscaleModelIds } from './model-ids';
import { AI_EDIT_SERIES, AI_GENERATION_SERIES } from './model-series';
import { isCurrentModelId, upgradeLegacyModelId } from './retired-models';
import { isRecraftSvgModel } from './svg-models';

describe('model tables', () => {
  it('hold current and retired models', () => {
    // Generation has 22 current and 16 retired models, and upscale 4 and 1.
    expect([AI_GENERATION_MODELS.size, AI_EDIT_MODELS.size, AI_UPSCALE_MODELS.size]).toEqual([38, 30, 5]);
    expect(getGenerationModelIds()).toHaveLength(22);
    // Retired models come first in the table, so this also shows that they were filtered out.
    expect(getGenerationModelIds().slice(0, 2)).toEqual(['nanobanana-2.1', 'flux-3-image']);
    expect(getGenerationModelIds().at(-1)).toBe('gpt-image-2.6-sunburst-max');
    expect(getEditModelIds()).toHaveLength(20);
    expect(getUpscaleModelIds()).toEqual([
      'real-esrgan',
      'recraft-crisp-upscale',
      'recraft-creative-upscale',
      'topaz-upscale',
    ]);
  });

  it('price an edit like a generation', () => {
    expect(AI_EDIT_MODELS.get('gpt-image-2.6-flare-high')).toMatchObject({
      name: 'GPT Image 2.6 Flare High',
      costMultiplier: 3.2,
      maxInputImages: 10,
    });
  });

  it('put each generation model into one series, and only models that can edit into the edit series', () => {
    const members = AI_GENERATION_SERIES.flatMap(({ modelIds }) => modelIds);
    // Comparing sorted lists, not sets, also catches an id that is in two series.
    expect([...members].sort()).toEqual(getGenerationModelIds().sort());
    const editable = AI_GENERATION_SERIES.filter(({ seriesId }) => seriesId !== 'recraft-vector');
    expect(AI_EDIT_SERIES).toEqual(editable);
  });
});

// "constructor" is in no table and comes back unchanged, as does null.
it.each([
  ['gpt-image-2', 'GPT Image 2'],
  ['nanobanana', 'NanoBanana'],
  ['recraft-vectorize', 'Recraft'],
  ['google-upscaler', 'Google Upscaler'],
  ['constructor', 'constructor'],
  [null, null],
])('resolves the model id %s to the name %s', (id, name) => {
  expect(getAiModelDisplayName(id)).toBe(name);
});

// Only ids known to be retired are false. An unknown id such as my-model counts as current, so a
// true result doesn't mean that a table has it.
it.each([
  ['gpt-image-2.5-flare-medium', false],
  ['gpt-image-2', false],
  ['google-upscaler', false],
  ['recraft-v4-svg', false],
  ['gpt-image-2.6-flare-medium', true],
  ['my-model', true],
  ['constructor', true],
])('tells whether %s is current: %s', (id, isCurrent) => {
  expect(isCurrentModelId(id)).toBe(isCurrent);
});

// Upgrading needs an exact match: an unknown level, a trailing hyphen or line break, or capitals
// leave the choice as it was. Being retired isn't enough either, as gpt-image-2-low shows.
it.each([
  ['gpt-image-2.5-sunburst-xhigh', 'gpt-image-2.6-sunburst-xhigh'],
  ['gpt-image-2.5-flare', 'gpt-image-2.6-flare'],
  ['gpt-image-2.5-flare-ultra', 'gpt-image-2.5-flare-ultra'],
  ['gpt-image-2.5-flare-', 'gpt-image-2.5-flare-'],
  ['gpt-image-2.5-flare\n', 'gpt-image-2.5-flare\n'],
  ['GPT-IMAGE-2.5-FLARE', 'GPT-IMAGE-2.5-FLARE'],
  ['gpt-image-2-low', 'gpt-image-2-low'],
  [undefined, undefined],
])('reads the stored choice %j as %j', (stored, present) => {
  expect(upgradeLegacyModelId(stored)).toBe(present);
});

it('recognises the models that draw vectors, including the retired one', () => {
  // The last id starts like the others but belongs to the model that converts existing images.
  const ids = ['recraft-v4-svg', 'recraft-v4.1-svg', 'recraft-v4.1-pro-svg', 'recraft-vectorize'];
  expect(ids.map(isRecraftSvgModel)).toEqual([true, true, true, false]);
});
