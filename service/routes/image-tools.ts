// The AI tools that edit an image by a prompt, vectorize it, or upscale it.
import type { AiUpscaleModel } from '@/lib/ai/model-types';
import { costMultiplierToCreditUnits } from '@/lib/billing/credit-units';
import { drawEdit, drawUpscale, drawVectorization } from '../images/tools';
import type { SignedInCall } from '../server/call';
import type { Fields } from '../server/fields';
import { badRequest, notFound } from '../server/refusal';
import { type Route, signedIn } from '../server/routes';
import type { Account } from '../state/accounts';
import { toIsoTime } from '../state/clock';
import { getImageUrl } from '../state/images';
import type { Upscale } from '../state/upscales';
import { checkOrder, describeCharge, queue } from './admission';
import { describeSource, findSource, readSource, type ToolSource } from './sources';
import { describeToolJob, startToolJob } from './tool-job';

/**
 * Takes orders for the tools that work on an existing image, and answers questions about earlier
 * results. Each order picks a model, finds its source, works out a price and calls `checkOrder`
 * before it creates a job or changes an edit set. The drawing is handed to the job as a `draw`
 * callback, and the reply combines the job with its charge. Upscales are also recorded on the
 * account, so that a repeated order can be answered from the earlier result.
 */
export const imageToolRoutes: readonly Route[] = [
  queue('/api/ai/edit-queue', orderEdit),
  signedIn('GET', '/api/ai/edit-set', getEditSet),
  queue('/api/ai/vectorize-queue', orderVectorization),
  queue('/api/ai/upscale-queue', (call, fields) => {
    // Looks for an earlier result first: a match is returned with a charge of 0, and no job is
    // started. The lookup reads the fields in the same way as the order, so an invalid factor is
    // refused in both cases.
    const existingUpscale = findUpscale(call, fields);
    return existingUpscale ? { existingUpscale, ...describeCharge(call.account, 0) } : orderUpscale(call, fields);
  }),
  signedIn('GET', '/api/ai/upscale-history', ({ account, query }) => {
    const sourceId = query.text('sourceImageId');
    const found = account.upscales.filter((upscale) => upscale.sourceId === sourceId);
    // `orderUpscale` appends to the list, so reversing it puts the newest first. The `?? []` makes
    // `flatMap` drop upscales that have no usable result.
    return { upscales: found.toReversed().flatMap((upscale) => describeUpscale(account, upscale) ?? []) };
  }),
];

// ------------------------------------------------------------------ editing

export function orderEdit(call: SignedInCall, fields: Fields) {
  const { state, account } = call;
  const { editSets } = account;
  const prompt = fields.optionalText('prompt')?.trim();
  // Refuses a missing prompt as well as one that consists only of spaces.
  if (!prompt) throw badRequest('Please describe what you want to change.');
  const model = state.catalog.choose('edit', fields.optionalText('model'));
  const reference = findSource(
    account,
    fields.optionalText('referenceImageId'),
    fields.optionalText('referenceImageR2Key'),
  ).image;
  const sourceId = fields.optionalText('sourceImageId');
  // An id that leads to no image of the account falls back to the reference image. `source` only
  // selects the edit set, while the drawing works on `reference`.
  const source = account.images.get(sourceId ?? '') ?? reference;
  const setId = fields.optionalText('editSetId');
  const existing = setId === undefined ? undefined : editSets.get(setId);
  // A new set is started only if the client sends no set id. An outdated id is refused, because
  // otherwise the edit would silently land in a different set.
  if (setId !== undefined && !existing) throw badRequest('These edits no longer exist. Please start again.');
  const price = costMultiplierToCreditUnits(model.costMultiplier);
  // Comes before the set is created and its counter raised, so an order refused here uses up no
  // iteration number.
  checkOrder(state, account, fields, price, 1);
  // The second argument is the client's id if it led to no image. With "a" unknown and the
  // reference "r" used instead, "a" is passed on; if "a" was found, the argument is undefined.
  const set = existing ?? editSets.findOrCreate(source, source.id === sourceId ? undefined : sourceId);
  // Raised before it is read, so a set whose last number is 3 gives this edit the number 4. The
  // number is taken when ordering, not when the drawing ends, so edits that run at the same time
  // get different numbers.
  set.lastNumber += 1;
  const iterationIdx = set.lastNumber;
  const job = startToolJob(call, {
    type: 'edit',
    prompt,
    model: model.id,
    price,
    description: `Image edit with ${model.name}`,
    source: reference,
    draw: () => drawEdit(reference.file, prompt),
    details: { editSetId: set.id, iterationIdx, displayName: fields.optionalText('displayName') },
  });
  return { ...describeToolJob(job), editSetId: set.id, iterationIdx, ...describeCharge(account, price) };
}

function getEditSet({ account, query }: SignedInCall) {
  const images = account.images.inEditSet(query.text('editSetId'));
  // A set without images is reported as not found, not as an empty list.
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

export function orderVectorization(call: SignedInCall, fields: Fields) {
  const { state, account } = call;
  const model = state.catalog.choose('vectorize', fields.optionalText('model'));
  const { image } = readSource(account, fields);
  // This tool's price is the model's `costCredits` as it stands, whereas edits and upscales
  // convert a `costMultiplier`. The check, the job and the reply must all get the same amount.
  checkOrder(state, account, fields, model.costCredits, 1);
  const job = startToolJob(call, {
    type: 'vectorize',
    prompt: describeSource(image),
    model: model.id,
    price: model.costCredits,
    description: `Vectorization with ${model.name}`,
    source: image,
    draw: () => drawVectorization(image.file),
  });
  return { ...describeToolJob(job), ...describeCharge(account, model.costCredits) };
}

// ------------------------------------------------------------------ enlarging

const MAX_SIDE = 16_384;

/**
 * Shared by the lookup and the order, so that both resolve the fields to the same model, source
 * and factor. If they differed, an earlier upscale could be missed and charged again.
 */
function readUpscale({ state, account }: SignedInCall, fields: Fields) {
  const model = state.catalog.choose('upscale', fields.optionalText('model'));
  const source = readSource(account, fields);
  return { model, source, factor: readFactor(fields, model, source) };
}

/** The finished upscale of the same source with the same model and factor, if there is one. */
function findUpscale(call: SignedInCall, fields: Fields) {
  const { model, source, factor } = readUpscale(call, fields);
  // Compares the resolved number, not the client's text, so an order for "x2" finds an upscale
  // ordered as "2". The search runs from the end and therefore takes the latest match.
  const existing = call.account.upscales.findLast(
    (upscale) => upscale.sourceId === source.id && upscale.modelId === model.id && upscale.factor === factor,
  );
  return existing && describeUpscale(call.account, existing);
}

/**
 * Does not look for an earlier upscale itself. The route does that beforehand, so a direct call
 * starts a new job even if an equal one exists.
 */
export function orderUpscale(call: SignedInCall, fields: Fields) {
  const { state, account } = call;
  const { model, source, factor } = readUpscale(call, fields);
  const price = costMultiplierToCreditUnits(model.costMultiplier);
  checkOrder(state, account, fields, price, 1);
  const job = startToolJob(call, {
    type: 'upscale',
    prompt: describeSource(source.image),
    model: model.id,
    price,
    description: `Upscale with ${model.name}`,
    source: source.image,
    draw: () => drawUpscale(source.image.file, factor),
  });
  const [prediction] = job.predictions;
  // Keeps the client's own wording, or null if the factor was left to the model, while `factor`
  // holds the number that was used.
  const scaleFactor = fields.optionalText('scaleFactor') ?? null;
  // Recorded at the time of the order, not on completion. The entry holds the job's prediction
  // itself, so the result can be read from it once the prediction has one.
  if (prediction) account.upscales.push({ sourceId: source.id, modelId: model.id, scaleFactor, factor, prediction });
  return { ...describeToolJob(job), ...describeCharge(account, price) };
}

/** Clients write factors as "2" or "x2". */
const toFactor = (text: string): number => Number(text.replace(/^x/i, ''));

function readFactor(fields: Fields, model: AiUpscaleModel, { image: { file } }: ToolSource): number {
  const requestedFactor = fields.optionalText('scaleFactor');
  // The client's choice comes first, then the model's default, then 2.
  const factor = toFactor(requestedFactor ?? model.defaultScaleFactor ?? '2');
  // The list is consulted only if the client named a factor and the model has a list. Both sides
  // go through `toFactor`, so "2" matches an offered "x2".
  const isOffered =
    requestedFactor === undefined || !model.scaleFactors || model.scaleFactors.map(toFactor).includes(factor);
  // Written as a negation so that NaN, which a text such as "big" produces, is refused too. The
  // test `factor < 1` would let it through.
  if (!(factor >= 1) || !isOffered) throw badRequest('This model does not offer that size.');
  const side = Math.max(file.width, file.height);
  // The longer side must fit the model's input limit, and the enlarged side must fit `MAX_SIDE`.
  // With a factor of 4, a side of 4096 reaches exactly 16,384 and passes the second test, while
  // 4097 gives 16,388 and is refused.
  if (side > (model.maxInputResolution ?? MAX_SIDE) || side * factor > MAX_SIDE) {
    throw badRequest('This image is too large to be upscaled with this model.');
  }
  return factor;
}

/** Undefined until the upscale is finished, and once the user has deleted the result. */
function describeUpscale({ images }: Account, { prediction, modelId, scaleFactor }: Upscale) {
  const image = prediction.result?.image;
  // The prediction can still hold an image that the user has deleted, so the account's images are
  // asked as well.
  if (!image || !images.get(image.id)) return undefined;
  return {
    historyId: prediction.id,
    model: modelId,
    scaleFactor,
    resultImageId: image.id,
    resultImageUrl: image.url,
    createdAt: toIsoTime(prediction.createdAt),
  };
}
