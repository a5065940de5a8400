/*
 * Builds the table of image generation models from two sources: hand-written rows and rows
 * computed from the GPT Image models and their quality levels. The rows go through buildModelTable
 * together with the names of retired models, which puts an entry for each retired id before the
 * current ones. The result therefore resolves ids that can no longer be chosen, and code that
 * lists models for a choice has to filter it with isCurrentModelId. The table is built once, when
 * the module loads, so a retired name without a successor fails at import and not at the first
 * lookup.
 */
import { GPT_IMAGE_LEVELS, GPT_IMAGE_MODELS } from './gpt-image-models';
import { buildModelTable } from './model-table';
import type { BuiltInModel } from './model-types';

/**
 * Requires a plain number for maxReferenceImages, so a row that leaves the limit out doesn't
 * compile. Models that take no reference images state 0 together with supportsReferenceImages:
 * false.
 */
type GenerationRow = BuiltInModel<'generation'> & { readonly maxReferenceImages: number };

/**
 * Spread into the two hand-written GPT Image rows and into the computed ones, so that a model has
 * the same reference limit at each quality level.
 */
const GPT_IMAGE_ROW = { supportsReferenceImages: true, maxReferenceImages: 10 } as const;

/**
 * The order here is kept in the table. The two GPT Image rows with a bare id are the ones without
 * a fixed quality, and the flatMap at the end adds 2 models × 5 levels = 10 rows to the 12 written
 * by hand. For Flare and the level "high" it gives the id gpt-image-2.6-flare-high, the name "GPT
 * Image 2.6 Flare High" and the multiplier 3.2. The replicateId stays openai/gpt-image-2.6-flare,
 * so only the id and the texts tell the level.
 */
const CURRENT: readonly GenerationRow[] = [
  {
    id: 'nanobanana-2.1',
    name: 'Nano Banana 2.1',
    description: 'Google 2K generation and editing with up to 14 reference images',
    replicateId: 'google/nano-banana-2.1',
    costMultiplier: 1.26,
    supportsReferenceImages: true,
    maxReferenceImages: 14,
    supportsRealtimeSearching: true,
  },
  {
    id: 'flux-3-image',
    name: 'FLUX 3',
    description: 'Black Forest Labs 1K generation and multi-image editing',
    replicateId: 'black-forest-labs/flux-3-image',
    costMultiplier: 0.6,
    supportsReferenceImages: true,
    maxReferenceImages: 10,
    supportsRealtimeSearching: true,
  },
  {
    id: 'qwen-image-3',
    name: 'Qwen Image 3',
    description: 'Alibaba image generation and editing with precise text rendering',
    replicateId: 'qwen/qwen-image-3',
    costMultiplier: 0.75,
    supportsReferenceImages: true,
    maxReferenceImages: 1,
  },
  {
    id: 'qwen-image-3-pro',
    name: 'Qwen Image 3 Pro',
    description: 'Alibaba high-fidelity image generation and editing',
    replicateId: 'qwen/qwen-image-3-pro',
    costMultiplier: 1,
    supportsReferenceImages: true,
    maxReferenceImages: 1,
  },
  {
    id: 'recraft-v4.1-svg',
    name: 'Recraft V4.1 SVG',
    description: 'Native editable vector icons and illustrations',
    replicateId: 'recraft-ai/recraft-v4.1-svg',
    costMultiplier: 1,
    supportsReferenceImages: false,
    maxReferenceImages: 0,
  },
  {
    id: 'recraft-v4.1-pro-svg',
    name: 'Recraft V4.1 Pro SVG',
    description: 'Detailed native vector icons with finer editable paths',
    replicateId: 'recraft-ai/recraft-v4.1-pro-svg',
    costMultiplier: 6.25,
    supportsReferenceImages: false,
    maxReferenceImages: 0,
  },
  {
    id: 'seeddream-5-pro',
    name: 'SeedDream 5 Pro',
    description: 'ByteDance flagship 2K generation with up to 10 reference images',
    replicateId: 'bytedance/seedream-5-pro',
    costMultiplier: 2.25,
    supportsReferenceImages: true,
    maxReferenceImages: 10,
  },
  {
    id: 'seeddream-5-lite',
    name: 'SeedDream 5.0',
    description: 'Latest ByteDance 3K generation with reference support',
    replicateId: 'bytedance/seedream-5-lite',
    costMultiplier: 1,
    supportsReferenceImages: true,
    maxReferenceImages: 14,
  },
  {
    id: 'nanobanana-pro',
    name: 'NanoBanana Pro',
    description: 'Premium creative generation with enhanced quality',
    replicateId: 'google/nano-banana-pro',
    costMultiplier: 4,
    supportsReferenceImages: true,
    maxReferenceImages: 14,
  },
  {
    id: 'grok-imagine-image-2',
    name: 'Grok Imagine 2',
    description: 'xAI 2K image generation with optional single-image reference editing',
    replicateId: 'xai/grok-imagine-image-2',
    costMultiplier: 1,
    supportsReferenceImages: true,
    maxReferenceImages: 1,
  },
  {
    id: 'gpt-image-2.6-flare',
    name: 'GPT Image 2.6 Flare',
    description: 'Fast everyday generation and editing with strong instruction following',
    replicateId: 'openai/gpt-image-2.6-flare',
    costMultiplier: 6.25,
    ...GPT_IMAGE_ROW,
  },
  {
    id: 'gpt-image-2.6-sunburst',
    name: 'GPT Image 2.6 Sunburst',
    description: 'High-fidelity generation and precise image editing',
    replicateId: 'openai/gpt-image-2.6-sunburst',
    costMultiplier: 6.25,
    ...GPT_IMAGE_ROW,
  },
  ...GPT_IMAGE_MODELS.flatMap(({ id, name, strength }) =>
    GPT_IMAGE_LEVELS.map(
      (level): GenerationRow => ({
        id: `${id}-${level.id}`,
        name: `${name} ${level.label}`,
        description: `${strength} generation at ${level.label} quality`,
        replicateId: `openai/${id}`,
        costMultiplier: level.costMultiplier,
        ...GPT_IMAGE_ROW,
      }),
    ),
  ),
];

/**
 * Each key needs an entry in RETIRED_MODEL_REPLACEMENTS that points to an id in CURRENT. Pointing
 * to another retired id isn't enough, because successors are looked up among the current rows
 * only, and buildModelTable then throws. The successor's replicateId and price are copied along
 * with its other fields.
 */
const RETIRED_NAMES = {
  'seeddream-4.5': 'SeedDream 4.5',
  'seeddream-4': 'SeedDream 4',
  nanobanana: 'NanoBanana',
  'nanobanana-2': 'NanoBanana 2',
  'grok-imagine-image': 'Grok Imagine',
  'qwen-image-2': 'Image 2',
  'qwen-image-2-pro': 'Image 2 Pro',
  'gpt-image-2-low': 'GPT Image 2 Low',
  'gpt-image-2': 'GPT Image 2',
  'gpt-image-2-high': 'GPT Image 2 High',
  'recraft-v4-svg': 'Recraft V4 SVG',
  'flux-2-flex': 'Flux 2 Flex',
  'flux-2-pro': 'Flux 2 Pro',
  'flux-2-dev': 'Flux 2 Dev',
  'gpt-image-1.5': 'GPT Image 1.5',
  'gpt-image-1.5-high': 'GPT Image 1.5 High',
};

/** Keyed by id, in the order in which the models are offered. */
export const AI_GENERATION_MODELS = buildModelTable(CURRENT, RETIRED_NAMES);
