/*
 * Runs the real series definitions against the built-in catalogue, so a change of price, label or
 * order in the tables shows up here. Prices are compared as the text a picker would show.
 */
import { expect, it } from 'vitest';
import { getBuiltInAiModelCatalog } from './model-catalog';
import { AI_EDIT_SERIES, AI_GENERATION_SERIES, AI_UPSCALE_SERIES } from './model-series';
import { formatCostRange, groupModelsIntoSeries } from './model-series-groups';

const { generation, edit, upscale } = getBuiltInAiModelCatalog();

it('shows the built-in generation models as eight series with their price ranges', () => {
  const groups = groupModelsIntoSeries(generation, AI_GENERATION_SERIES);
  expect(groups.map(({ name, variants }) => `${name} ${formatCostRange(variants)}`)).toEqual([
    'GPT Image 2.6 Flare 1.25-12.5x',
    'GPT Image 2.6 Sunburst 1.25-12.5x',
    'Recraft SVG 1-6.25x',
    'SeedDream 1-2.25x',
    'Nano Banana 1.26-4x',
    'Grok Imagine 1x',
    'Qwen 0.75-1x',
    'FLUX 3 0.6x',
  ]);
  // Auto comes first because variants follow the order of the series' labels, not that of the
  // prices.
  expect(groups[1]?.variants.map(({ label, costMultiplier }) => `${label} ${costMultiplier}`)).toEqual([
    'Auto 6.25',
    'Low 1.25',
    'Medium 2.25',
    'High 3.2',
    'XHigh 6.25',
    'Max 12.5',
  ]);
  // One fewer than for generation, as the Recraft SVG models can't edit.
  expect(groupModelsIntoSeries(edit, AI_EDIT_SERIES)).toHaveLength(7);
});

it('lists models without a series on their own, after the series', () => {
  // Copied first, because reverse changes the array in place. The reversed input shows that series
  // and their variants keep the order of the series table.
  const groups = groupModelsIntoSeries([...upscale].reverse(), AI_UPSCALE_SERIES);
  expect(groups.map(({ name, variants }) => [name, ...variants.map(({ label }) => label)])).toEqual([
    ['Real-ESRGAN', 'Real-ESRGAN'],
    ['Recraft', 'Crisp', 'Creative'],
    ['Topaz Labs', 'Topaz Labs'],
  ]);
});
