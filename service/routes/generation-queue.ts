// Accepts orders for images from prompts: single ones, and the sheets of icon sets.
import type { AiGenerationModel } from '@/lib/ai/model-types';
import { getGenerationPrice } from '@/lib/ai/prices';
import { type IconSetSpec, parseIconSetSpec } from '@/lib/icon-set/icon-set-spec';
import { isRecord } from '@/lib/utils/records';
import { drawGeneration } from '../images/generation';
import { drawIconSheet } from '../images/icon-sheet';
import { readFields, type SignedInCall } from '../server/call';
import type { Fields } from '../server/fields';
import { badRequest } from '../server/refusal';
import { open, paid, type Route } from '../server/routes';
import type { Account } from '../state/accounts';
import { createGenerationMeta, type GenerationMeta } from '../state/generation-meta';
import { copyRevisedSheets, findSetSheets } from '../state/icon-sheets';
import { getImageUrl } from '../state/images';
import type { Job } from '../state/jobs';
import { checkOrder, describeCharge, queue } from './admission';

export const generationQueueRoutes: readonly Route[] = [
  open('GET', '/api/ai/models', ({ state }) => state.catalog.models),
  queue('/api/ai/queue', (call, fields) => {
    const { job, response } = orderGeneration(call, fields);
    joinConversation(call.account, job, fields.raw('agent'));
    return response;
  }),
  paid('/api/ai/rewrite', rewritePrompt),
];

const SHEET_LIMIT = 16;

interface GenerationOrder {
  readonly prompt: string;
  readonly negativePrompt: string | undefined;
  readonly model: AiGenerationModel;
  readonly count: number;
  /** The total for all images. */
  readonly price: number;
  readonly generationMeta: GenerationMeta;
}

export function orderGeneration(call: SignedInCall, fields: Fields) {
  const { state, account } = call;
  const order = readOrder(call, fields);
  checkOrder(state, account, fields, order.price, order.count);
  const job = startGeneration(call, order);
  const predictionIds = job.predictions.map(({ id }) => id);
  return { job, response: { jobId: job.id, predictionIds, ...describeCharge(account, order.price) } };
}

/** Adds images that the agent orders through its page to their conversation. */
function joinConversation({ conversations }: Account, job: Job, agent: unknown): void {
  if (!isRecord(agent) || typeof agent.toolCallId !== 'string') return;
  const conversation = conversations.get(String(agent.conversationId));
  if (!conversation) return;
  const { id: materialGroupId } = conversation.addGroup(job.order.prompt, job.order.model, job);
  job.placement = { conversationId: conversation.id, toolCallId: agent.toolCallId, materialGroupId, iterationIndex: 0 };
}

function readOrder({ state }: SignedInCall, fields: Fields): GenerationOrder {
  const prompt = fields.optionalText('prompt')?.trim();
  if (!prompt) throw badRequest('Please describe what you want to see.');
  const model = state.catalog.choose('generation', fields.optionalText('model'));
  const iconSet = fields.has('iconSet') ? readSheetSpec(fields.raw('iconSet')) : undefined;
  const numImages = fields.raw('numImages');
  const isCount = typeof numImages === 'number' && Number.isInteger(numImages) && numImages >= 1 && numImages <= 10;
  const count = isCount && !iconSet ? numImages : 1;
  const megapixels = Number(fields.raw('referenceImageMegapixels') ?? 0) || 0;
  return {
    prompt,
    negativePrompt: fields.optionalText('negativePrompt'),
    model,
    count,
    price: getGenerationPrice(model, count, megapixels),
    generationMeta: createGenerationMeta(fields.all, prompt, iconSet),
  };
}

function readSheetSpec(value: unknown): IconSetSpec {
  const spec = parseIconSetSpec(value);
  const limit = spec?.animation || spec?.outputFormat === 'svg' ? 1 : SHEET_LIMIT;
  if (!spec || spec.icons.length > limit) throw badRequest('This icon set is not valid.');
  return spec;
}

/** Charges an order that has passed all checks, and starts its job. */
function startGeneration({ state, account }: SignedInCall, order: GenerationOrder): Job {
  const { prompt, negativePrompt, model, count, price, generationMeta } = order;
  const { iconSet } = generationMeta;
  if (iconSet) beginSheet(account, iconSet);
  return state.jobs.start({
    account,
    type: 'generation',
    prompt,
    model: model.id,
    count,
    price,
    description: iconSet ? `Icon set with ${model.name}` : `Image generation with ${model.name}`,
    generationMeta,
    work: async (index, { id: jobId }) => {
      const file = iconSet
        ? await drawIconSheet(iconSet)
        : await drawGeneration({ prompt, model: model.id, number: index });
      return () => {
        const image = account.images.addAi({
          file,
          prompt,
          negativePrompt,
          model: model.id,
          jobId,
          generationMeta,
          displayName: iconSet && findSetName(account, iconSet),
        });
        return { imageId: image.id, image: { id: image.id, url: getImageUrl(image) } };
      };
    },
  });
}

/** The first sheet of a revised set also brings copies of all sheets that stay unchanged. */
function beginSheet({ images, knownSets }: Account, iconSet: IconSetSpec): void {
  if (!iconSet.batch || knownSets.has(iconSet.batch.id)) return;
  knownSets.add(iconSet.batch.id);
  if (findSetSheets(images, iconSet.batch.id).length === 0) copyRevisedSheets(images, iconSet);
}

const findSetName = ({ images }: Account, { batch }: IconSetSpec): string | null =>
  (batch && findSetSheets(images, batch.id)[0]?.displayName) ?? null;

// ------------------------------------------------------------------ prompts

const DESCRIPTION_LIMIT = 2000;

function rewritePrompt(call: SignedInCall) {
  const fields = readFields(call);
  const description = fields.text('description').trim();
  if (description.length > DESCRIPTION_LIMIT) throw badRequest('The description is too long.');
  const workspace = fields.oneOf('workspace', ['app-icon', 'iconset']);
  const style = fields.optionalText('style') ?? 'clean, modern';
  const usage = fields.optionalText('usage') ?? (workspace === 'iconset' ? 'a consistent icon set' : 'an app icon');
  const end = /[.!?]$/.test(description) ? '' : '.';
  return { description: `${description}${end} Drawn in a ${style} style for ${usage}, with one clear shape.` };
}
