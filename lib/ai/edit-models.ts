import { AI_GENERATION_MODELS } from './generation-models';
import { GPT_IMAGE_LEVELS, GPT_IMAGE_MODELS } from './gpt-image-models';
import { buildModelTable } from './model-table';
import type { AiEditModel, BuiltInModel } from './model-types';

type EditingTraits = Pick<AiEditModel, 'id' | 'outputFormats' | 'description'>;

const PNG = ['png'];
const ANY_FORMAT = ['png', 'jpg', 'webp'];

/** The fields in which edit models differ from the generation models with the same ids. */
const CURRENT: readonly EditingTraits[] = [
  {
    id: 'nanobanana-2.1',
    outputFormats: PNG,
    description: 'Google 2K generation and editing with up to 14 reference images',
  },
  {
    id: 'flux-3-image',
    outputFormats: PNG,
    description: 'Black Forest Labs 1K generation and multi-image editing',
  },
  {
    id: 'qwen-image-3',
    outputFormats: PNG,
    description: 'Alibaba image generation and editing with precise text rendering',
  },
  {
    id: 'qwen-image-3-pro',
    outputFormats: PNG,
    description: 'Alibaba high-fidelity image generation and editing',
  },
  {
    id: 'seeddream-5-pro',
    outputFormats: ANY_FORMAT,
    description: 'ByteDance flagship 2K image editing with up to 10 reference images',
  },
  {
    id: 'seeddream-5-lite',
    outputFormats: ANY_FORMAT,
    description: 'Latest high quality image transformation',
  },
  {
    id: 'gpt-image-2.6-flare',
    outputFormats: ANY_FORMAT,
    description: 'Fast everyday image editing with strong instruction following',
  },
  {
    id: 'gpt-image-2.6-sunburst',
    outputFormats: ANY_FORMAT,
    description: 'High-fidelity image editing with precise instruction following',
  },
  ...GPT_IMAGE_MODELS.flatMap(({ id, strength }) =>
    GPT_IMAGE_LEVELS.map((level) => ({
      id: `${id}-${level.id}`,
      outputFormats: ANY_FORMAT,
      description: `${strength} image editing at ${level.label} quality`,
    })),
  ),
  { id: 'nanobanana-pro', outputFormats: ['png', 'jpg'], description: 'Premium quality editing' },
  {
    id: 'grok-imagine-image-2',
    outputFormats: ANY_FORMAT,
    description: 'xAI 2K image editing with a single reference image',
  },
];

const RETIRED = [
  'seeddream-4.5',
  'seeddream-4',
  'nanobanana',
  'nanobanana-2',
  'grok-imagine-image',
  'qwen-image-2',
  'qwen-image-2-pro',
  'gpt-image-2-low',
  'gpt-image-2',
  'gpt-image-2-high',
];

function getGenerationRow(id: string) {
  const row = AI_GENERATION_MODELS.get(id);
  if (!row) throw new Error(`The edit model ${id} isn't among the generation models`);
  return row;
}

function toEditModel({ id, outputFormats, description }: EditingTraits): BuiltInModel<'edit'> {
  const { name, replicateId, costMultiplier, maxReferenceImages } = getGenerationRow(id);
  return { id, name, description, replicateId, costMultiplier, maxInputImages: maxReferenceImages, outputFormats };
}

/** Keyed by id, in the order in which the models are offered. */
export const AI_EDIT_MODELS = buildModelTable(
  CURRENT.map(toEditModel),
  Object.fromEntries(RETIRED.map((id) => [id, getGenerationRow(id).name])),
);
