// Describes images to clients.
import type { Account } from '../state/accounts';
import { toIsoTime, toIsoTimeOrNull } from '../state/clock';
import { type AiImage, getImageUrl, type StoredImage, type UploadedImage } from '../state/images';

/**
 * Turns stored image records into the plain objects that clients receive. The image's `kind`
 * decides between the AI and the upload form, and the list format spreads the chosen form and adds
 * a `type`. The account supplies only the `userId`, and whether the image belongs to it is not
 * checked here, so callers must pass the right pair.
 */
export const describeUpload = ({ id: userId }: Account, image: UploadedImage) => ({
  id: image.id,
  userId,
  imageUrl: getImageUrl(image),
  filename: image.filename,
  displayName: image.displayName,
  fileSize: image.file.bytes.length,
  mimeType: image.file.mimeType,
  width: image.file.width,
  height: image.file.height,
  fileHash: image.fileHash,
  editSetId: image.editSetId,
  iterationIdx: image.iterationIdx,
  lastUsedAt: toIsoTimeOrNull(image.lastUsedAt),
  createdAt: toIsoTime(image.createdAt),
});

/**
 * The generation details appear twice: inside `metadata`, which is a JSON string that clients must
 * parse, and as an object of their own. Without details, that second field is absent instead of
 * null.
 */
export const describeAiImage = ({ id: userId }: Account, image: AiImage) => ({
  id: image.id,
  userId,
  imageUrl: getImageUrl(image),
  prompt: image.prompt,
  negativePrompt: image.negativePrompt,
  displayName: image.displayName,
  provider: image.provider,
  model: image.model,
  mimeType: image.file.mimeType,
  width: image.file.width,
  height: image.file.height,
  thumbnailUrl: null,
  metadata: JSON.stringify({ jobId: image.jobId, generationMeta: image.generationMeta }),
  ...(image.generationMeta && { generationMeta: image.generationMeta }),
  editSetId: image.editSetId,
  iterationIdx: image.iterationIdx,
  sourceImageUrl: image.sourceImageUrl,
  lastUsedAt: toIsoTimeOrNull(image.lastUsedAt),
  createdAt: toIsoTime(image.createdAt),
});

/**
 * Every kind other than 'ai' takes the upload form, including 'temporary'.
 */
export const describeImage = (account: Account, image: StoredImage) =>
  image.kind === 'ai' ? describeAiImage(account, image) : describeUpload(account, image);

/** The format for lists that contain both kinds. */
export const describeMaterial = (account: Account, image: StoredImage) => ({
  ...describeImage(account, image),
  type: image.kind === 'ai' ? 'ai' : 'uploaded',
});
