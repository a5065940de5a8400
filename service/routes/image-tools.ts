// The AI tools that edit an image by a prompt, vectorize it, or upscale it.
import type { AiUpscaleModel } from '@/lib/ai/model-types';
import { costMultiplierToCreditUnits } from '@/lib/billing/credit-units';
import { drawEdit, drawUpscale, drawVectorization } from '../pictures/tools';
import type { SignedInCall } from '../server/call';
import type { Fields } from '../server/fields';
import { badRequest, notFound } from '../server/refusal';
import { type Route, signedIn } from '../server/routes';
import { toTime } from '../state/clock';
import { getImageUrl } from '../state/images';
import type { Upscale } from '../state/upscales';
import { checkOrder, describeCharge, queue } from './admission';
import { describeSource, findSource, readSource, type ToolSource } from './sources';
import { describeToolJob, startToolJob } from './tool-job';

export const imageToolRoutes: readonly Route[] = [
  queue('/api/ai/edit-queue', orderEdit),
  signedIn('GET', '/api/ai/edit-set', getEditSet),
  queue('/api/ai/vectorize-queue', orderVectorization),
  queue('/api/ai/upscale-queue', (call, sent) => {
    const existingUpscale = findUpscale(call, sent);
    return existingUpscale ? { existingUpscale, ...describeCharge(call.account, 0) } : orderUpscale(call, sent);
  }),
  signedIn('GET', '/api/ai/upscale-history', ({ account, query }) => {
    const sourceId = query.text('sourceImageId');
    const found = account.upscales.filter((upscale) => upscale.sourceId === sourceId);
    return { upscales: found.toReversed().flatMap((upscale) => describeUpscale(upscale) ?? []) };
  }),
];

// ------------------------------------------------------------------ editing

export function orderEdit(call: SignedInCall, sent: Fields) {
  const { state, account } = call;
  const { editSets } = account;
  const prompt = sent.optionalText('prompt')?.trim();
  if (!prompt) throw badRequest('Please describe what you want to change.');
  const model = state.catalog.choose('edit', sent.optionalText('model'));
  const reference = findSource(
    account,
    sent.optionalText('referenceImageId'),
    sent.optionalText('referenceImageR2Key'),
  ).image;
  const sourceId = sent.optionalText('sourceImageId');
  const source = account.images.get(sourceId ?? '') ?? reference;
  const setId = sent.optionalText('editSetId');
  const known = setId === undefined ? undefined : editSets.get(setId);
  if (setId !== undefined && !known) throw badRequest('These edits no longer exist. Please start again.');
  const price = costMultiplierToCreditUnits(model.costMultiplier);
  checkOrder(state, account, sent, price, 1);
  const set = known ?? editSets.findOrCreate(source, source.id === sourceId ? undefined : sourceId);
  set.lastNumber += 1;
  const iterationIdx = set.lastNumber;
  const job = startToolJob(call, {
    type: 'edit',
    prompt,
    model: model.id,
    price,
    description: `Image edit with ${model.name}`,
    source: reference,
    draw: () => drawEdit(reference.picture, prompt),
    details: { editSetId: set.id, iterationIdx, displayName: sent.optionalText('displayName') },
  });
  return { ...describeToolJob(job), editSetId: set.id, iterationIdx, ...describeCharge(account, price) };
}

function getEditSet({ account, query }: SignedInCall) {
  const images = account.images.inEditSet(query.text('editSetId'));
  if (images.length === 0) throw notFound('These edits no longer exist.');
  return {
    iterations: images.map((image) => ({
      id: image.id,
      iterationIdx: image.iterationIdx,
      imageUrl: getImageUrl(image),
      sourceImageUrl: image.kind === 'ai' ? image.sourceImageUrl : null,
      prompt: image.kind === 'ai' ? image.prompt : null,
      source: image.kind === 'ai' ? 'ai' : 'uploaded',
    })),
  };
}

// ------------------------------------------------------------------ tracing

export function orderVectorization(call: SignedInCall, sent: Fields) {
  const { state, account } = call;
  const model = state.catalog.choose('vectorize', sent.optionalText('model'));
  const { image } = readSource(account, sent);
  checkOrder(state, account, sent, model.costCredits, 1);
  const job = startToolJob(call, {
    type: 'vectorize',
    prompt: describeSource(image),
    model: model.id,
    price: model.costCredits,
    description: `Vectorization with ${model.name}`,
    source: image,
    draw: () => drawVectorization(image.picture),
  });
  return { ...describeToolJob(job), ...describeCharge(account, model.costCredits) };
}

// ------------------------------------------------------------------ enlarging

const LONGEST_SIDE = 16_384;

function readUpscale({ state, account }: SignedInCall, sent: Fields) {
  const model = state.catalog.choose('upscale', sent.optionalText('model'));
  const source = readSource(account, sent);
  return { model, source, factor: readFactor(sent, model, source) };
}

/** The finished upscale of the same source with the same model and factor, if there is one. */
function findUpscale(call: SignedInCall, sent: Fields) {
  const { model, source, factor } = readUpscale(call, sent);
  const known = call.account.upscales.findLast(
    (upscale) => upscale.sourceId === source.id && upscale.modelId === model.id && upscale.factor === factor,
  );
  return known && describeUpscale(known);
}

export function orderUpscale(call: SignedInCall, sent: Fields) {
  const { state, account } = call;
  const { model, source, factor } = readUpscale(call, sent);
  const price = costMultiplierToCreditUnits(model.costMultiplier);
  checkOrder(state, account, sent, price, 1);
  const job = startToolJob(call, {
    type: 'upscale',
    prompt: describeSource(source.image),
    model: model.id,
    price,
    description: `Upscale with ${model.name}`,
    source: source.image,
    draw: () => drawUpscale(source.image.picture, factor),
  });
  const [prediction] = job.predictions;
  const scaleFactor = sent.optionalText('scaleFactor') ?? null;
  if (prediction) account.upscales.push({ sourceId: source.id, modelId: model.id, scaleFactor, factor, prediction });
  return { ...describeToolJob(job), ...describeCharge(account, price) };
}

/** Clients write factors as "2" or "x2". */
const toFactor = (text: string): number => Number(text.replace(/^x/i, ''));

function readFactor(sent: Fields, model: AiUpscaleModel, { image: { picture } }: ToolSource): number {
  const asked = sent.optionalText('scaleFactor');
  const factor = toFactor(asked ?? model.defaultScaleFactor ?? '2');
  const isOffered = asked === undefined || !model.scaleFactors || model.scaleFactors.map(toFactor).includes(factor);
  if (!(factor >= 1) || !isOffered) throw badRequest('This model does not offer that size.');
  const side = Math.max(picture.width, picture.height);
  if (side > (model.maxInputResolution ?? LONGEST_SIDE) || side * factor > LONGEST_SIDE) {
    throw badRequest('This image is too large to be upscaled with this model.');
  }
  return factor;
}

/** Undefined until the upscale is finished. */
function describeUpscale({ prediction, modelId, scaleFactor }: Upscale) {
  const image = prediction.result?.image;
  if (!image) return undefined;
  return {
    historyId: prediction.id,
    model: modelId,
    scaleFactor,
    resultImageId: image.id,
    resultImageUrl: image.url,
    createdAt: toTime(prediction.createdAt),
  };
}
