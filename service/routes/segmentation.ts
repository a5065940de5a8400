// Splits images into layers, and stores images composited from layers.
import { getSegmentationPrice } from '@/lib/ai/prices';
import { createUniqueId } from '@/lib/utils/random-token';
import { readImageFile } from '../images/image-file';
import { drawLayers } from '../images/tools';
import { OK, readFields, readForm, type SignedInCall } from '../server/call';
import type { Fields } from '../server/fields';
import { badRequest, notFound, Refusal } from '../server/refusal';
import { type Route, signedIn } from '../server/routes';
import { getImageUrl } from '../state/images';
import { getJobStatus } from '../state/jobs';
import type { SegmentLayer, SegmentSet } from '../state/segment-sets';
import { checkOrder, describeCharge, queue } from './admission';
import { describeSource, getStorageKey, readSource } from './sources';
import { describeToolJob } from './tool-job';

/**
 * Each handler returns a plain value, which the server sends as JSON. A client orders a set, polls
 * it by the returned setId, and can then change its layers or store a composite.
 */
export const segmentationRoutes: readonly Route[] = [
  queue('/api/ai/segment-queue', orderSegmentation),
  signedIn('GET', '/api/ai/segment-set', getSegmentSet),
  signedIn('PATCH', '/api/ai/segment-set', changeLayers),
  signedIn('POST', '/api/ai/segment-composite', addComposite),
];

/**
 * The layer count is settled first because the price depends on it, and checkOrder needs that
 * price before the job starts.
 */
export function orderSegmentation({ state, account }: SignedInCall, fields: Fields) {
  const model = state.catalog.choose('segmentation', fields.optionalText('model'));
  const source = readSource(account, fields);
  // A count outside the model's limits is adjusted, not refused: with limits of 2 and 8, a request
  // for 12 gives 8, and 3.7 gives 3.
  const numLayers = fields.clamped('numLayers', model.defaultLayers, model.minLayers, model.maxLayers);
  const price = getSegmentationPrice(model, numLayers);
  checkOrder(state, account, fields, price, 1);
  const id = `seg_${createUniqueId()}`;
  const job = state.jobs.start({
    account,
    type: 'segment',
    prompt: describeSource(source.image),
    model: model.id,
    count: 1,
    price,
    description: `Layers with ${model.name}`,
    work: async () => {
      const layerFiles = await drawLayers(source.image.file, numLayers);
      // Layers are stored only in this returned function, after all of them are drawn. It contains
      // no await, so no request can find a set with some of its layers, and a failed drawing adds
      // none.
      return () => {
        // The constant "set" is declared further down. That works because this runs only after the
        // await above, when orderSegmentation has already gone past the declaration.
        set.layers = layerFiles.map((file, layerIdx): SegmentLayer => {
          const image = account.images.addUpload({ kind: 'temporary', filename: `layer-${layerIdx}.png`, file });
          return { layerIdx, displayOrder: layerIdx, isDeleted: false, image };
        });
        return { imageId: id };
      };
    },
  });
  // The set is added while its layers are still empty, so that clients can ask for its status
  // during the job.
  const set: SegmentSet = { id, sourceId: source.id, numLayers, job, layers: [] };
  account.segmentSets.add(set);
  return { setId: id, ...describeToolJob(job), ...describeCharge(account, price) };
}

/**
 * Looks only in the caller's account. A given id decides alone: if it is unknown, the request is
 * refused even when sourceId would lead to a set.
 */
function requireSet({ account: { segmentSets } }: SignedInCall, id: string | undefined, sourceId?: string): SegmentSet {
  const set = id === undefined ? segmentSets.findBySource(sourceId ?? '') : segmentSets.get(id);
  if (!set) throw notFound('This image has no layers.');
  return set;
}

function getSegmentSet(call: SignedInCall) {
  const { query } = call;
  const set = requireSet(call, query.optionalText('setId'), query.optionalText('sourceImageId'));
  const [prediction] = set.job.predictions;
  const status = getJobStatus(set.job);
  // Clients see censored and cancelled jobs as failed. Deleted layers are included with their
  // flag, and sorting works on a copy, so the stored layers keep the order in which they were
  // drawn.
  return {
    set: {
      id: set.id,
      status: status === 'censored' || status === 'cancelled' ? 'failed' : status,
      predictionId: prediction?.id ?? '',
      jobId: set.job.id,
      numLayers: set.numLayers,
      lastError: prediction?.lastError ?? null,
    },
    layers: [...set.layers]
      .sort((a, b) => a.displayOrder - b.displayOrder)
      .map(({ image, layerIdx, displayOrder, isDeleted }) => ({
        id: image.id,
        layerIdx,
        displayOrder,
        imageUrl: getImageUrl(image),
        imageR2Key: getStorageKey(image),
        isDeleted,
      })),
  };
}

function changeLayers(call: SignedInCall) {
  const set = requireSet(call, call.query.text('setId'));
  // All updates are read before the first one is applied, so a malformed displayOrder in the third
  // leaves the first two without effect.
  const changes = readFields(call)
    .records('layerUpdates')
    .map((update) => ({
      layer: set.layers.find(({ image }) => image.id === update.text('layerId')),
      displayOrder: update.optionalNumber('displayOrder'),
      isDeleted: update.has('isDeleted') ? update.flag('isDeleted') : undefined,
    }));
  for (const { layer, displayOrder, isDeleted } of changes) {
    // Updates for layers that aren't in this set are skipped, and the request still succeeds.
    if (!layer) continue;
    // An absent value keeps the current one, while 0 is a valid position.
    layer.displayOrder = displayOrder ?? layer.displayOrder;
    // An explicit false restores a deleted layer.
    layer.isDeleted = isDeleted ?? layer.isDeleted;
  }
  return OK;
}

async function addComposite(call: SignedInCall) {
  const { fields, files } = await readForm(call);
  const set = requireSet(call, fields.text('setId'));
  readLayerIds(fields.text('layerIds'));
  // A missing image is read as zero bytes, so it takes the same path as an unreadable file.
  const file = await readImageFile(files.get('image')?.bytes ?? Buffer.alloc(0));
  if (file?.mimeType !== 'image/png') throw new Refusal(415, 'The composed image must be a PNG.');
  // Without a name from the client, the composite takes the job's prompt, which orderSegmentation
  // filled with the description of the source image.
  const displayName = fields.optionalText('displayName') ?? set.job.order.prompt;
  const { prompt, model } = set.job.order;
  const image = call.account.images.addAi({ file, prompt, model, displayName });
  return { imageId: image.id, imageUrl: getImageUrl(image), displayName };
}

/**
 * Valid input returns from inside the try, so broken JSON and JSON of the wrong shape end in the
 * same refusal. An empty list is valid.
 */
function readLayerIds(text: string): void {
  try {
    const ids: unknown = JSON.parse(text);
    if (Array.isArray(ids) && ids.every((id) => typeof id === 'string')) return;
  } catch {
    // Reported below.
  }
  throw badRequest('"layerIds" must be a JSON list of strings.');
}
