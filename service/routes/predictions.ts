// Reports the state of jobs and their predictions.
import { OK, readFields, type SignedInCall } from '../server/call';
import type { Fields } from '../server/fields';
import { type Route, signedIn } from '../server/routes';
import { toIsoTime } from '../state/clock';
import { type AgentPlacement, getJobStatus, isRunning, type Job, type Prediction } from '../state/jobs';

/**
 * Tells clients how their jobs are getting on. A job stands for one order and holds one or more
 * predictions, each with its own status and result. Lookups pass the caller's account along with
 * the id, and ids that lead to nothing are skipped, so a request for several still returns the
 * rest. The only change made here is dismissal, which sets a flag on the job.
 */
export const predictionRoutes: readonly Route[] = [
  signedIn('GET', '/api/ai/predictions', (call) => {
    // The ids take precedence over a conversation. With neither, the reply covers the account's
    // running plain generations.
    if (call.query.has('predictionIds')) return findPredictions(call, call.query);
    if (call.query.has('conversationId')) return listOfConversation(call);
    return { predictions: listRunning(call).filter(isPlainGeneration).map(describePrediction) };
  }),
  signedIn('POST', '/api/ai/predictions', (call) => findPredictions(call, readFields(call))),
  signedIn('GET', '/api/ai/jobs', findJobs),
  signedIn('DELETE', '/api/ai/jobs/dismiss', ({ state, account, query }) => {
    const job = state.jobs.job(account, query.optionalText('jobId') ?? '');
    // The job itself is kept, and the flag only takes it off the list of failed jobs. An unknown
    // id is answered with OK too, so the request can be repeated.
    if (job) job.isDismissed = true;
    return OK;
  }),
];

/** Newest first. */
export const listRunning = ({ state, account }: SignedInCall): Prediction[] =>
  state.jobs.runningOf(account).toReversed();

/** Excludes icon sets and image tools because their dialogs follow their own jobs. */
const isPlainGeneration = ({ job }: Prediction): boolean => isPlainJob(job);

/**
 * The type rules out the jobs of the edit, vectorize and upscale tools. An order without
 * `generationMeta` counts as plain.
 */
export const isPlainJob = ({ order }: Job): boolean =>
  order.type === 'generation' && order.generationMeta?.iconSet === undefined;

function findPredictions({ state, account }: SignedInCall, fields: Fields) {
  // Skipped ids leave no gap in the reply, so clients must match entries by `predictionId` and not
  // by position.
  const found = fields.texts('predictionIds').flatMap((id) => state.jobs.prediction(account, id) ?? []);
  return { predictions: found.map(describePrediction) };
}

/** Oldest first. */
function listOfConversation({ state, account, query }: SignedInCall) {
  const conversationId = query.text('conversationId');
  const withEnded = query.flag('includeTerminal');
  // Jobs without a placement belong to no conversation and drop out here.
  const jobs = state.jobs.jobsOf(account).filter(({ placement }) => placement?.conversationId === conversationId);
  const predictions = jobs.flatMap((job) => job.predictions);
  return {
    predictions: predictions.filter((prediction) => withEnded || isRunning(prediction)).map(describePrediction),
  };
}

/**
 * A result carries the image itself or, if that is missing, only its id. Fields without a value
 * are left out instead of being sent as null.
 */
export const describePrediction = ({ id, job, gridPosition, status, result, lastError, createdAt }: Prediction) => ({
  predictionId: id,
  jobId: job.id,
  status,
  type: job.order.type,
  ...(result && (result.image ? { image: result.image } : { imageId: result.imageId })),
  ...(lastError !== null && { lastError }),
  createdAt: toIsoTime(createdAt),
  prompt: job.order.prompt,
  model: job.order.model,
  ...(job.order.generationMeta && { generationMeta: job.order.generationMeta }),
  ...(job.placement && { predictionMetadata: describePlacement(job.placement, gridPosition) }),
});

/**
 * The placement belongs to the job and the grid position to the prediction, so the predictions of
 * one job differ here only in `gridPosition`.
 */
const describePlacement = ({ toolCallId, materialGroupId, iterationIndex }: AgentPlacement, gridPosition: number) => ({
  toolCallId,
  ...(materialGroupId && { materialGroupId }),
  iterationIndex,
  gridPosition,
});

function findJobs({ state, account, query }: SignedInCall) {
  const found = query.texts('jobIds').flatMap((id) => state.jobs.job(account, id) ?? []);
  return { jobs: found.map(describeJob) };
}

function describeJob(job: Job) {
  // Images and errors are held back until no prediction is running. With three of four finished,
  // `images` is still empty.
  const isDone = !job.predictions.some(isRunning);
  const lastError = findError(job);
  return {
    jobId: job.id,
    status: getJobStatus(job),
    type: job.order.type,
    images: isDone ? job.predictions.flatMap(({ result }) => result?.image ?? []) : [],
    refunded: job.isRefunded,
    ...(isDone && lastError && { lastError }),
    createdAt: toIsoTime(job.createdAt),
  };
}

/**
 * The first error in the order of the predictions stands for the whole job. An empty error text
 * counts as none.
 */
export const findError = ({ predictions }: Job): string | null =>
  predictions.find(({ lastError }) => lastError)?.lastError ?? null;
