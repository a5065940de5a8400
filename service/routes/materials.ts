// Uploads and AI images: uploading, listing, renaming, deleting and serving them.
import { decodeImage, readImageFile } from '../images/image-file';
import { OK, Reply, readFields, readForm, type SentForm, type SignedInCall } from '../server/call';
import { badRequest, notFound, Refusal } from '../server/refusal';
import { type Route, signedIn } from '../server/routes';
import type { Account } from '../state/accounts';
import { nextTimestamp } from '../state/clock';
import { type GenerationMeta, parseGenerationMeta } from '../state/generation-meta';
import { findSetSheets, getSetId, isIconSheet } from '../state/icon-sheets';
import { getImageUrl, type StoredImage } from '../state/images';
import { describeAiImage, describeImage, describeMaterial, describeUpload } from './image-records';

/**
 * Handles an account's images from upload to deletion. Every route requires a signed-in caller and
 * looks images up in that caller's own store. Uploads are decoded first and then stored as
 * temporary, uploaded or AI images. The paged lists share `listPage`, which searches, orders and
 * cuts. Changes to a single image go through `requireImage`, which hides temporary ones, whereas
 * `sendImage` serves those too.
 */
export const materialRoutes: readonly Route[] = [
  signedIn('POST', '/api/upload', upload),
  signedIn('GET', '/api/upload/by-hash', findByHash),
  signedIn('GET', '/api/upload', (call) => {
    const { images, total } = listPage(call, call.account.images.uploads());
    return { images: images.map((image) => describeUpload(call.account, image)), total };
  }),
  signedIn('GET', '/api/ai/generate', (call) => {
    const { images, total } = listPage(call, call.account.images.aiImages());
    return { images: images.map((image) => describeAiImage(call.account, image)), total };
  }),
  signedIn('GET', '/api/materials/all', (call) => listMaterials(call)),
  signedIn('GET', '/api/materials/first-page', listFirstPages),
  signedIn('GET', '/api/materials/recent', listRecent),
  signedIn('DELETE', '/api/upload', removeImage),
  signedIn('DELETE', '/api/ai/generate', removeImage),
  signedIn('POST', '/api/upload/use', useImage),
  signedIn('POST', '/api/ai/generate/use', useImage),
  signedIn('POST', '/api/materials/rename', renameImage),
  signedIn('GET', '/api/static/image/*file', sendImage),
];

async function upload(call: SignedInCall) {
  const form = await readForm(call);
  const part = form.files.get('file');
  if (!part) throw badRequest('"file" is missing.');
  // Only the bytes are passed on, so neither the file's name nor a type claimed by the client
  // decides whether this is an image.
  const file = await readImageFile(part.bytes);
  if (!file) throw new Refusal(415, 'This file is not a supported image.');
  const { account } = call;
  const { fields } = form;
  // Temporary uploads leave here, before the display name and `materialKind` are read. Their key
  // is built from the image's id.
  if (fields.flag('temporary')) {
    const image = account.images.addUpload({ kind: 'temporary', filename: part.name, file });
    return { temporary: true, r2Key: `temporary/${image.id}`, imageUrl: getImageUrl(image) };
  }
  const displayName = fields.optionalText('displayName');
  // Only the exact value 'ai' makes an AI image; another value, or none, stores an upload. The
  // file name is kept only for uploads, and the search uses the prompt of AI images in its place.
  const image =
    fields.optionalText('materialKind') === 'ai'
      ? account.images.addAi({ file, displayName, ...readAiDetails(form) })
      : account.images.addUpload({ kind: 'uploaded', filename: part.name, file, displayName });
  return {
    cloudSynced: true,
    materialKind: image.kind,
    image: describeImage(account, image),
    metadata: { fileHash: image.fileHash },
  };
}

function readAiDetails({ fields }: SentForm) {
  return {
    prompt: fields.text('prompt'),
    model: fields.text('model'),
    provider: fields.text('provider'),
    generationMeta: readGenerationMeta(fields.optionalText('generationMeta')),
  };
}

function readGenerationMeta(text: string | undefined): GenerationMeta | null {
  // Absent details are fine and become null, but details that can't be parsed refuse the whole
  // upload. They are read before `addAi` is called, so no image is stored in that case.
  if (text === undefined) return null;
  const meta = parseGenerationMeta(text);
  if (!meta) throw badRequest('"generationMeta" is not valid.');
  return meta;
}

function findByHash({ account, query }: SignedInCall) {
  // The comparison below is exact, so it relies on stored hashes being in lower case.
  const hash = query.text('hash').toLowerCase();
  const image = account.images.list().find(({ fileHash }) => fileHash === hash);
  return image ? { found: true, image: { id: image.id, imageUrl: getImageUrl(image) } } : { found: false };
}

// ------------------------------------------------------------------ lists

interface Page<Image> {
  readonly images: readonly Image[];
  readonly total: number;
}

/** The requested page of the images that match the query's search, newest first by default. */
function listPage<Image extends StoredImage>({ query }: SignedInCall, all: readonly Image[]): Page<Image> {
  const limit = query.clamped('limit', 50, 1, 100);
  const offset = query.clamped('offset', 0, 0);
  // The search " Red  fox " becomes "red" and "fox". Without the filter, the spaces at its ends
  // would add empty words, which every text contains, and the search would match nearly
  // everything.
  const words = (query.optionalText('search') ?? '').toLowerCase().split(/\s+/).filter(Boolean);
  const matching = words.length === 0 ? all : all.filter((image) => matchesSearch(image, words));
  // `toReversed` makes a copy, so the list that was passed in keeps its order. The lists must
  // arrive with the newest first for both directions to be right.
  const ordered = query.optionalText('sortOrder') === 'asc' ? matching.toReversed() : matching;
  // `total` counts the matches before the cut. With 120 matches, an offset of 100 and a limit of
  // 50, the page has 20 images and `total` is still 120. An offset past the end gives an empty
  // page.
  return { images: ordered.slice(offset, offset + limit), total: matching.length };
}

function matchesSearch(image: StoredImage, words: readonly string[]): boolean {
  const texts = [image.displayName, image.kind === 'ai' ? image.prompt : image.filename];
  // One word in one of the texts is enough, so "red fox" also finds an image that mentions only a
  // fox. Words match inside longer words too, and a missing display name matches nothing.
  return texts.some((text) => words.some((word) => text?.toLowerCase().includes(word)));
}

function listMaterials(call: SignedInCall) {
  const { images, total } = listPage(call, call.account.images.list());
  return { materials: images.map((image) => describeMaterial(call.account, image)), total };
}

/**
 * The same search, order, limit and offset apply to all three lists. Each is cut separately, so
 * `all` is not simply the other two joined.
 */
function listFirstPages(call: SignedInCall) {
  const uploaded = listPage(call, call.account.images.uploads());
  const ai = listPage(call, call.account.images.aiImages());
  return {
    uploaded: { ...uploaded, images: uploaded.images.map((image) => describeUpload(call.account, image)) },
    ai: { ...ai, images: ai.images.map((image) => describeAiImage(call.account, image)) },
    all: listMaterials(call),
  };
}

function listRecent({ account, query }: SignedInCall) {
  // An image that was never used counts from its creation, so a fresh upload ranks above images
  // last used before it.
  const lastTouched = ({ lastUsedAt, createdAt }: StoredImage) => lastUsedAt ?? createdAt;
  const recent = account.images.list().sort((a, b) => lastTouched(b) - lastTouched(a));
  const limit = query.clamped('limit', 10, 1, 100);
  return { materials: recent.slice(0, limit).map((image) => describeMaterial(account, image)) };
}

// ------------------------------------------------------------------ one image

function requireImage(account: Account, id: string): StoredImage {
  const image = account.images.get(id);
  // Temporary images are treated as missing, so they can't be renamed, deleted or marked as used.
  if (!image || image.kind === 'temporary') throw notFound('There is no such image.');
  return image;
}

/** Also removes the history entries of exports made from the image. */
function removeImage({ account, query }: SignedInCall) {
  // An unknown id is refused here, before the store or the history is touched.
  const { id } = requireImage(account, query.text('id'));
  account.images.remove(id);
  account.history.removeOfImage(id);
  return OK;
}

function useImage({ account, query }: SignedInCall) {
  // This time decides the image's place in `listRecent`.
  requireImage(account, query.text('id')).lastUsedAt = nextTimestamp();
  return OK;
}

function renameImage(call: SignedInCall) {
  const fields = readFields(call);
  // Called for its check alone. The image is found by its id, whichever of the two types the
  // client names.
  fields.oneOf('materialType', ['ai', 'uploaded']);
  const displayName = fields.text('displayName').trim();
  // Measured after trimming, so surrounding spaces don't count: 200 characters pass and 201 are
  // refused.
  if (displayName.length > 200) throw badRequest('The name is too long.');
  const image = requireImage(call.account, fields.text('materialId'));
  image.displayName = displayName;
  // The sheets of an icon set share one name, so renaming one of them renames the whole set.
  if (image.kind === 'ai' && isIconSheet(image)) {
    for (const sheet of findSetSheets(call.account.images, getSetId(image))) sheet.displayName = displayName;
  }
  return { displayName };
}

const THUMBNAIL_SIDE = 256;

async function sendImage({ account, params, query }: SignedInCall): Promise<Reply> {
  // Takes the last part of the path without its extension, so "a/b/img7.png" gives "img7".
  const id =
    params.file
      ?.split('/')
      .at(-1)
      ?.replace(/\.\w+$/, '') ?? '';
  // Asks the store directly, because `requireImage` would hide temporary images, for which
  // `upload` also hands out a URL.
  const image = account.images.get(id);
  if (!image) throw notFound('There is no such image.');
  const { bytes, mimeType } = image.file;
  // SVG images are sent unchanged even if a thumbnail is requested, since they scale without loss.
  const isThumbnail = query.optionalText('thumb') === '1' && mimeType !== 'image/svg+xml';
  // Keeps the proportions and never enlarges: 1024 by 512 becomes 256 by 128, while 100 by 80
  // stays as it is.
  const resizing = { width: THUMBNAIL_SIDE, height: THUMBNAIL_SIDE, fit: 'inside', withoutEnlargement: true } as const;
  // Browsers may keep the reply for a year without asking again, which relies on the bytes behind
  // a URL never changing.
  return new Reply(isThumbnail ? await decodeImage(image.file).resize(resizing).png().toBuffer() : bytes, {
    'Content-Type': isThumbnail ? 'image/png' : mimeType,
    'Cache-Control': 'private, max-age=31536000, immutable',
  });
}
