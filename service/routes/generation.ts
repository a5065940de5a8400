// Makes pictures from prompts, and tells what has become of them.
import { drawGeneration } from '../pictures/generation';
import { OK, readFields, type SignedInCall } from '../server/call';
import type { Fields } from '../server/fields';
import { badRequest } from '../server/refusal';
import { open, paid, type Route, signedIn } from '../server/routes';
import { getCatalog, toCreditUnits } from '../state/catalog';
import { toTime } from '../state/clock';
import { type GenerationMeta, getImageUrl } from '../state/images';
import { getJobStatus, isRunning, type Job, type Prediction } from '../state/jobs';
import { admit, describeCharge } from './admission';

export const generationRoutes: readonly Route[] = [
  open('GET', '/api/ai/models', () => getCatalog()),
  paid('/api/ai/queue', queueGeneration),
  signedIn('GET', '/api/ai/predictions', ({ state, account, query }) => {
    if (query.has('predictionIds')) return findPredictions(state.jobs, account, query);
    const running = state.jobs.runningOf(account).filter(isPlainGeneration);
    return { predictions: running.map(describePrediction) };
  }),
  signedIn('POST', '/api/ai/predictions', (call) => findPredictions(call.state.jobs, call.account, readFields(call))),
  signedIn('GET', '/api/ai/jobs', ({ state, account, query }) => findJobs(state.jobs, account, query)),
  signedIn('POST', '/api/ai/jobs', (call) => findJobs(call.state.jobs, call.account, readFields(call))),
  signedIn('DELETE', '/api/ai/jobs/dismiss', ({ state, account, query }) => {
    const job = state.jobs.job(account, query.optionalText('jobId') ?? '');
    if (job) job.isDismissed = true;
    return OK;
  }),
];
type Jobs = SignedInCall['state']['jobs'];
type Account = SignedInCall['account'];

function queueGeneration(call: SignedInCall) {
  const sent = readFields(call);
  const { state, account } = call;
  const prompt = sent.optionalText('prompt')?.trim();
  if (!prompt) throw badRequest('Please describe what you want to see.');
  const catalog = getCatalog();
  const modelId = sent.optionalText('model') ?? catalog.defaults.generation;
  const model = catalog.generation.find(({ id }) => id === modelId);
  if (!model) throw badRequest('This model is not available.');
  const asked = sent.optionalNumber('numImages') ?? 1;
  const count = Number.isInteger(asked) && asked >= 1 && asked <= 10 ? asked : 1;
  const price = count * toCreditUnits(model.costMultiplier);
  admit(state, account, sent, price, count);
  const generationMeta = readMeta(sent, prompt);
  const job = state.jobs.start({
    account,
    type: 'generation',
    prompt,
    model: model.id,
    count,
    price,
    description: `Generation with ${model.name}`,
    generationMeta,
    work: async (index, { id: jobId }) => {
      const picture = await drawGeneration({ prompt, model: model.id, number: index });
      return () => {
        const negativePrompt = sent.optionalText('negativePrompt');
        const image = account.images.addAi({ picture, prompt, negativePrompt, model: model.id, jobId, generationMeta });
        return { imageId: image.id, image: { id: image.id, url: getImageUrl(image) } };
      };
    },
  });
  return { jobId: job.id, predictionIds: job.predictions.map(({ id }) => id), ...describeCharge(account, price) };
}

function readMeta(sent: Fields, prompt: string): GenerationMeta {
  const styles = sent.raw('styles');
  return {
    userDescription: sent.optionalText('userDescription') ?? prompt,
    usage: sent.optionalText('usage') ?? null,
    subUsage: sent.optionalText('subUsage') ?? null,
    styles: Array.isArray(styles) ? styles : [],
  };
}

export const isPlainGeneration = ({ job: { order } }: Prediction): boolean =>
  order.type === 'generation' && !order.generationMeta?.iconSet;

function findPredictions(jobs: Jobs, account: Account, asked: Fields) {
  const found = asked.texts('predictionIds').flatMap((id) => jobs.prediction(account, id) ?? []);
  return { predictions: found.map(describePrediction) };
}

export const describePrediction = ({ id, job, status, result, lastError, createdAt }: Prediction) => ({
  predictionId: id,
  jobId: job.id,
  status,
  type: job.order.type,
  ...(result?.image && { image: result.image }),
  ...(result && { imageId: result.imageId }),
  ...(lastError !== null && { lastError }),
  createdAt: toTime(createdAt),
  prompt: job.order.prompt,
  model: job.order.model,
  ...(job.order.generationMeta && { generationMeta: job.order.generationMeta }),
});

function findJobs(jobs: Jobs, account: Account, asked: Fields) {
  const found = asked.texts('jobIds').flatMap((id) => jobs.job(account, id) ?? []);
  return { jobs: found.map(describeJob) };
}

function describeJob(job: Job) {
  const isDone = !job.predictions.some(isRunning);
  const lastError = job.predictions.find((prediction) => prediction.lastError)?.lastError;
  return {
    jobId: job.id,
    status: getJobStatus(job),
    type: job.order.type,
    images: isDone ? job.predictions.flatMap(({ result }) => result?.image ?? []) : [],
    refunded: job.isRefunded,
    ...(isDone && lastError && { lastError }),
    createdAt: toTime(job.createdAt),
  };
}
