// Lists AI images together with running and failed jobs. For the icon-set workspace, lists only its sheets.
import { type IconSetSpec, parseIconSetSpec } from '@/lib/icon-set/icon-set-spec';
import { isRecord } from '@/lib/utils/records';
import { readFields, type SignedInCall } from '../server/call';
import type { Fields } from '../server/fields';
import { badRequest, notFound } from '../server/refusal';
import { type Route, signedIn } from '../server/routes';
import { toIsoTime } from '../state/clock';
import { getSetId, type IconSheet, isIconSheet, listSheets } from '../state/icon-sheets';
import { type AiImage, byNewest, getImageUrl } from '../state/images';
import { getJobStatus, type Job } from '../state/jobs';
import { describePrediction, findError, isPlainJob, listRunning } from './predictions';

/**
 * Builds the list of results: a page of AI images and, unless switched off, the jobs that are
 * running or have failed. In the icon-set workspace, the same query filters sheets and jobs alike,
 * and the ids that the client already holds are checked as well. Two further routes return a
 * single sheet and merge changes into its icon edits, which are stored only once the complete
 * specification has been parsed again.
 */
export const resultRoutes: readonly Route[] = [
  signedIn('GET', '/api/ai/results', listResults),
  signedIn('GET', '/api/iconset/items', (call) => ({
    material: describeResult(requireSheet(call, call.query.text('materialId')), true),
  })),
  signedIn('POST', '/api/iconset/items', editItems),
];

function listResults(call: SignedInCall) {
  const { account, query } = call;
  const isWorkspace = query.optionalText('workspace') === 'iconset';
  const withMeta = isOn(query, 'includeGenerationMeta');
  // The set filters of the query apply only in the workspace; elsewhere they are ignored.
  const all = isWorkspace ? listSheets(account.images).filter(createFilter(query)) : account.images.aiImages();
  const { images, pagination } = cutPage(query, all);
  // Spreading `false` adds nothing, so the fields for jobs and checked ids are absent, not empty,
  // when they don't apply.
  return {
    results: images.map((image) => describeResult(image, withMeta)),
    pagination,
    ...(isOn(query, 'includeJobs') && describeJobs(call, isWorkspace ? createSheetJobFilter(query) : isPlainJob)),
    ...(isWorkspace && checkIds(call)),
  };
}

/** A flag is on by default, and off only for "false". */
const isOn = (query: Fields, name: string): boolean => query.optionalText(name) !== 'false';

const describeResult = (image: AiImage, withMeta: boolean) => ({
  id: image.id,
  url: getImageUrl(image),
  displayName: image.displayName,
  createdAt: toIsoTime(image.createdAt),
  jobId: image.jobId,
  editSetId: image.editSetId,
  iterationIdx: image.iterationIdx,
  ...(withMeta && image.generationMeta && { generationMeta: image.generationMeta }),
});

/** A cursor identifies the last image of the previous page, so that new images don't shift later pages. */
function cutPage<Image extends AiImage>(query: Fields, all: readonly Image[]) {
  const limit = query.clamped('limit', 24, 1, 100);
  const cursor = readCursor(query.optionalText('cursor'));
  // `byNewest` puts newer images first, so a positive result means that the image comes after the
  // cursor. Only time and id are compared, so this works even if the cursor's image has been
  // deleted. The list must be sorted by `byNewest`, and a cursor overrides `offset`.
  const next = cursor ? all.findIndex((image) => byNewest(image, cursor) > 0) : query.clamped('offset', 0, 0);
  // -1 means that nothing follows the cursor, which must give an empty page. Used directly,
  // `slice` would count it from the end of the list.
  const offset = next < 0 ? all.length : next;
  const images = all.slice(offset, offset + limit);
  const last = images.at(-1);
  // With 50 images and a limit of 24, offset 24 leaves more to come, as 48 is below 50, but offset
  // 48 does not.
  const hasMore = offset + limit < all.length;
  return {
    images,
    pagination: {
      total: all.length,
      limit,
      offset,
      hasMore,
      nextCursor: hasMore && last ? `${last.createdAt}.${last.id}` : null,
    },
  };
}

function readCursor(text: string | undefined) {
  if (text === undefined) return null;
  // Reads what `cutPage` writes: "1700.ab-1" gives the time 1700 and the id "ab-1". Without a
  // match both parts are undefined, which the next line refuses.
  const [, createdAt, id] = /^(\d+)\.([\w-]+)$/.exec(text) ?? [];
  if (!createdAt || !id) throw badRequest('"cursor" is not valid.');
  return { id, createdAt: Number(createdAt) };
}

// ------------------------------------------------------------------ jobs

const FAILURE_SHOWN_MS = 60 * 60 * 1000;

function describeJobs(call: SignedInCall, isWanted: (job: Job) => boolean) {
  const running = listRunning(call).filter(({ job }) => isWanted(job));
  // Dismissed jobs stay in this list because `isOpenFailure` searches it for later orders. A
  // dismissed second attempt thus still hides the failure before it.
  const jobs = call.state.jobs.jobsOf(call.account).toReversed().filter(isWanted);
  // Several running predictions can share a job, so the set reduces them to one entry per job.
  return {
    activeJobs: [...new Set(running.map(({ job }) => job.id))].map((jobId) => ({ jobId })),
    failedJobs: jobs
      .filter((job) => !job.isDismissed && (isPlainJob(job) ? isFreshFailure(job) : isOpenFailure(job, jobs)))
      .map((job) => ({ jobId: job.id, numImages: job.order.count, errorMessage: findError(job) ?? '' })),
    activePredictions: running.map(describePrediction),
  };
}

/**
 * The hour counts from the job's creation, not from its failure. Unlike for sheets, the status
 * 'censored' is not included.
 */
const isFreshFailure = (job: Job): boolean =>
  getJobStatus(job) === 'failed' && job.createdAt > Date.now() - FAILURE_SHOWN_MS;

/** A failed sheet stays listed until it is dismissed, or its place in the set is ordered again. */
function isOpenFailure(job: Job, jobs: readonly Job[]): boolean {
  const place = getPlace(job);
  // A later job for the same place hides this one whatever its own status, so at most the latest
  // attempt is reported.
  const isNewest = !jobs.some((otherJob) => otherJob.createdAt > job.createdAt && getPlace(otherJob) === place);
  return isNewest && ['failed', 'censored'].includes(getJobStatus(job));
}

function getPlace({ id, order }: Job): string {
  const { batch, replacement } = order.generationMeta?.iconSet ?? {};
  // A sheet of set "s1" that starts at icon 9 gives ["s1",9,null,null]. A replacement fills the
  // last two parts, so it is not mistaken for the sheet itself. Without a batch, the job's own id
  // is used, and no other job can take its place.
  return batch ? JSON.stringify([batch.id, batch.offset, replacement?.sourceId, replacement?.index]) : id;
}

// ------------------------------------------------------------------ icon sets

/** `collection` selects one set, and `batchOffset` the sheets that start at that icon of the set. */
function createSpecFilter(query: Fields): (setId: string | undefined, spec: IconSetSpec) => boolean {
  const collection = query.optionalText('collection');
  const offset = query.optionalNumber('batchOffset');
  // A condition that the query leaves out lets everything through. A specification without a batch
  // counts as starting at icon 0.
  return (setId, { batch, replacement }) =>
    (collection === undefined || setId === collection) &&
    // Excludes replacements, which may start at the same icon as a sheet.
    (offset === undefined || (!replacement && (batch?.offset ?? 0) === offset));
}

function createFilter(query: Fields): (sheet: IconSheet) => boolean {
  const matches = createSpecFilter(query);
  return (sheet) => matches(getSetId(sheet), sheet.generationMeta.iconSet);
}

function createSheetJobFilter(query: Fields): (job: Job) => boolean {
  const matches = createSpecFilter(query);
  // A job is matched by its batch id, as there may be no sheet yet. Without a batch that id is
  // undefined, so the job drops out as soon as a `collection` is requested.
  return ({ order: { generationMeta } }) =>
    generationMeta?.iconSet !== undefined && matches(generationMeta.iconSet.batch?.id, generationMeta.iconSet);
}

const CHECKED_IDS_LIMIT = 80;

/** `removedIds` lists only deleted images, not unknown ids, because the application deletes its copies of them. */
function checkIds({ account: { images }, query }: SignedInCall) {
  const ids = query.texts('checkIds');
  // Too many ids are refused instead of cut off, since the client could not tell which ones had
  // gone unchecked.
  if (ids.length > CHECKED_IDS_LIMIT) throw badRequest(`"checkIds" takes at most ${CHECKED_IDS_LIMIT} ids.`);
  return {
    removedIds: ids.filter((id) => images.removedIds.has(id)),
    checkedMaterials: ids.flatMap((id) => {
      const image = images.get(id);
      // Unknown ids and images that are not sheets are left out without an error.
      if (image?.kind !== 'ai' || !isIconSheet(image)) return [];
      return { id, displayName: image.displayName, generationMeta: image.generationMeta };
    }),
  };
}

function requireSheet({ account }: SignedInCall, id: string): IconSheet {
  const image = account.images.get(id);
  // An image of another kind is refused just like a missing one, so callers can rely on
  // `generationMeta.iconSet` being there.
  if (image?.kind !== 'ai' || !isIconSheet(image)) throw notFound('Iconset not found');
  return image;
}

function editItems(call: SignedInCall) {
  const fields = readFields(call);
  const sheet = requireSheet(call, fields.text('materialId'));
  const { iconSet } = sheet.generationMeta;
  // Works on a copy, so the sheet keeps its old edits if the result is refused below.
  const edits: Record<string, unknown> = { ...iconSet.edits };
  for (const [cell, edit] of Object.entries(fields.record('edits'))) {
    // Looks at own keys only, so a cell named like an inherited property, such as "constructor",
    // is not taken for an existing edit.
    const existing = Object.hasOwn(edits, cell) ? edits[cell] : undefined;
    // Merges one level deep: the fields sent replace those of the same name, and the cell's other
    // fields stay. A value that is not a record replaces the cell's edit as a whole.
    edits[cell] = isRecord(existing) && isRecord(edit) ? { ...existing, ...edit } : edit;
  }
  // Parses the merged specification, not just the changes, because a change may be valid only in
  // combination with what is already there.
  const edited = parseIconSetSpec({ ...iconSet, edits });
  if (!edited) throw badRequest('These changes are not valid.');
  // Sets a new object instead of changing the old one, so whatever still holds the previous
  // details does not see the edits.
  sheet.generationMeta = { ...sheet.generationMeta, iconSet: edited };
  return { generationMeta: sheet.generationMeta };
}
