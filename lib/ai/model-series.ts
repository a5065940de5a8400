/*
 * Defines which models a picker shows together and what each variant is called. A series is
 * written as a map from model id to label, and its list of ids is taken from the keys, so the two
 * can't disagree at that point. Ids that are missing from a catalogue are skipped when the groups
 * are built.
 */
import { AI_EDIT_MODELS } from './edit-models';
import { GPT_IMAGE_LEVELS, GPT_IMAGE_MODELS } from './gpt-image-models';
import type { AiModelSeries } from './model-types';

/**
 * The order of the keys becomes the order of the variants. The edit series later shorten modelIds
 * alone, so variantLabels can hold more ids than the series has.
 */
function defineSeries(
  seriesId: string,
  seriesName: string,
  seriesDescription: string,
  variantLabels: Readonly<Record<string, string>>,
): AiModelSeries {
  return { seriesId, seriesName, seriesDescription, modelIds: Object.keys(variantLabels), variantLabels };
}

/**
 * The bare GPT Image id gets the label Auto, followed by one id per level, which makes six
 * variants for each model. These ids must be formed as in the generation table, id-level: one
 * spelt differently finds no model, and that model then appears on its own after the series.
 */
export const AI_GENERATION_SERIES: readonly AiModelSeries[] = [
  ...GPT_IMAGE_MODELS.map(({ id, name }) =>
    defineSeries(id, name, `OpenAI ${name} with selectable output quality`, {
      [id]: 'Auto',
      ...Object.fromEntries(GPT_IMAGE_LEVELS.map((level) => [`${id}-${level.id}`, level.label])),
    }),
  ),
  defineSeries('recraft-vector', 'Recraft SVG', 'Native editable vectors', {
    'recraft-v4.1-svg': 'V4.1',
    'recraft-v4.1-pro-svg': 'V4.1 Pro',
  }),
  defineSeries('seeddream', 'SeedDream', 'ByteDance generation and editing', {
    'seeddream-5-pro': '5 Pro',
    'seeddream-5-lite': '5 Lite',
  }),
  defineSeries('nanobanana', 'Nano Banana', 'Google generation and editing', {
    'nanobanana-2.1': '2.1',
    'nanobanana-pro': 'Pro',
  }),
  defineSeries('grok-imagine-image', 'Grok Imagine', 'xAI generation and editing', { 'grok-imagine-image-2': '2' }),
  defineSeries('qwen-image-3', 'Qwen', 'Alibaba generation and editing', {
    'qwen-image-3': 'Image 3',
    'qwen-image-3-pro': 'Image 3 Pro',
  }),
  defineSeries('flux-3', 'FLUX 3', 'Black Forest Labs generation and editing', { 'flux-3-image': 'Image' }),
];

/** The same series, reduced to the models that can edit. */
export const AI_EDIT_SERIES: readonly AiModelSeries[] = AI_GENERATION_SERIES.map((series) => ({
  ...series,
  modelIds: series.modelIds.filter((id) => AI_EDIT_MODELS.has(id)),
})).filter(({ modelIds }) => modelIds.length > 0);

/** Upscale models without a series are offered on their own. */
export const AI_UPSCALE_SERIES: readonly AiModelSeries[] = [
  defineSeries('real-esrgan', 'Real-ESRGAN', 'Fast and efficient with flexible scales', {
    'real-esrgan': 'Real-ESRGAN',
  }),
  defineSeries('recraft', 'Recraft', 'AI-powered upscaling with detail enhancement', {
    'recraft-crisp-upscale': 'Crisp',
    'recraft-creative-upscale': 'Creative',
  }),
];
