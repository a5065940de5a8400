// An account's images: uploads, AI images, and temporary uploads, which no list contains.
import { createHash } from 'node:crypto';
import { createUniqueId } from '@/lib/utils/random-token';
import type { ImageFile } from '../images/image-file';
import { nextTimestamp } from './clock';
import type { GenerationMeta } from './generation-meta';

/**
 * Holds an account's images in one map, whatever their kind, and derives each list from it by
 * filtering and sorting. Both ways of adding an image fill in the shared fields through
 * `createBase` and then store the result under its id. Edit sets aren't stored here as such: their
 * images are found by the `editSetId` they carry and ordered by `iterationIdx`. Removal takes an
 * image out of the map and remembers its id. The helpers at the end define the common sort order
 * and the path under which an image is served.
 */
interface ImageBase {
  readonly id: string;
  readonly file: ImageFile;
  /** Hex SHA-256 of the bytes. */
  readonly fileHash: string;
  displayName: string | null;
  editSetId: string | null;
  iterationIdx: number | null;
  lastUsedAt: number | null;
  readonly createdAt: number;
}

export interface UploadedImage extends ImageBase {
  readonly kind: 'uploaded' | 'temporary';
  readonly filename: string;
}

export interface AiImage extends ImageBase {
  readonly kind: 'ai';
  readonly prompt: string;
  readonly negativePrompt: string | null;
  readonly provider: string;
  readonly model: string;
  readonly jobId: string | null;
  generationMeta: GenerationMeta | null;
  readonly sourceImageUrl: string | null;
}

/**
 * Checking `kind` narrows this union: 'ai' leads to the AI fields, the other two kinds to
 * `filename`.
 */
export type StoredImage = UploadedImage | AiImage;

/**
 * What a caller may preset. A missing id, time or edit position gets its default in `createBase`,
 * so copies and seeded images can bring their own.
 */
interface NewImageBase {
  readonly id?: string;
  readonly file: ImageFile;
  readonly displayName?: string | null;
  readonly createdAt?: number;
  readonly editSetId?: string | null;
  readonly iterationIdx?: number | null;
}

export interface NewUpload extends NewImageBase {
  readonly kind: UploadedImage['kind'];
  readonly filename: string;
}

export interface NewAiImage extends NewImageBase {
  readonly prompt: string;
  readonly model: string;
  readonly provider?: string;
  readonly negativePrompt?: string | null;
  readonly jobId?: string | null;
  readonly generationMeta?: GenerationMeta | null;
  readonly sourceImageUrl?: string | null;
}

export class ImageLibrary {
  /**
   * Keyed by image id. Storing an image under an id that is already present replaces the earlier
   * one.
   */
  private readonly images = new Map<string, StoredImage>();
  /** Ids of deleted images, so that clients can delete their copies. */
  readonly removedIds = new Set<string>();

  addUpload({ kind, filename, ...image }: NewUpload): UploadedImage {
    return this.store({ ...createBase('up', image), kind, filename });
  }

  addAi({
    prompt,
    model,
    provider,
    negativePrompt,
    jobId,
    generationMeta,
    sourceImageUrl,
    ...image
  }: NewAiImage): AiImage {
    return this.store({
      ...createBase('ai', image),
      kind: 'ai',
      prompt,
      negativePrompt: negativePrompt ?? null,
      provider: provider ?? 'glimbra',
      model,
      jobId: jobId ?? null,
      generationMeta: generationMeta ?? null,
      sourceImageUrl: sourceImageUrl ?? null,
    });
  }

  get(id: string): StoredImage | undefined {
    return this.images.get(id);
  }

  /** Newest first, without temporary ones. */
  list(): StoredImage[] {
    // Spreading the values makes a new array, so sorting doesn't disturb the map's insertion
    // order.
    return [...this.images.values()].filter(({ kind }) => kind !== 'temporary').sort(byNewest);
  }

  uploads(): UploadedImage[] {
    // `list` has already left out temporary images, so everything other than 'ai' is a regular
    // upload.
    return this.list().filter((image) => image.kind !== 'ai');
  }

  aiImages(): AiImage[] {
    return this.list().filter((image) => image.kind === 'ai');
  }

  /** The images of an edit set in order, starting with the source, which may be a temporary image. */
  inEditSet(editSetId: string): StoredImage[] {
    // Reads the map instead of `list`, which would drop a temporary source and sort by time.
    return [...this.images.values()]
      .filter((image) => image.editSetId === editSetId)
      .sort((a, b) => (a.iterationIdx ?? 0) - (b.iterationIdx ?? 0));
  }

  remove(id: string): void {
    // Only an id that was really present is recorded, so unknown ids don't reach the clients as
    // deletions.
    if (this.images.delete(id)) this.removedIds.add(id);
  }

  private store<Image extends StoredImage>(image: Image): Image {
    this.images.set(image.id, image);
    return image;
  }
}

function createBase(prefix: string, { id, file, displayName, createdAt, editSetId, iterationIdx }: NewImageBase) {
  // `displayName` uses `||`, so an empty name becomes null too. `iterationIdx` needs `??`, because
  // `||` would turn the source's number 0 into null.
  return {
    id: id ?? `${prefix}_${createUniqueId()}`,
    file,
    fileHash: createHash('sha256').update(file.bytes).digest('hex'),
    displayName: displayName || null,
    editSetId: editSetId ?? null,
    iterationIdx: iterationIdx ?? null,
    lastUsedAt: null,
    createdAt: createdAt ?? nextTimestamp(),
  };
}

/** Sorts the newest first, and images of the same time by id. */
export function byNewest(a: { id: string; createdAt: number }, b: { id: string; createdAt: number }): number {
  // A difference of 0 is falsy and passes on to the ids, in ascending order. Times 200 and 100
  // give 100 - 200 = -100, so the image from 200 comes first. Without the tie-break, images of the
  // same time would keep their insertion order.
  return b.createdAt - a.createdAt || (a.id < b.id ? -1 : Number(a.id > b.id));
}

/**
 * Extensions by MIME type. SVG is absent because `getImageUrl` handles it earlier, and other types
 * fall back to 'png'.
 */
const ENDINGS: Readonly<Record<string, string>> = {
  'image/png': 'png',
  'image/jpeg': 'jpg',
  'image/webp': 'webp',
  'image/gif': 'gif',
  'image/avif': 'avif',
};

/** The path that serves the image. Pages recognise an SVG by this folder or by the extension. */
export function getImageUrl({ id, file }: Pick<StoredImage, 'id' | 'file'>): string {
  if (file.mimeType === 'image/svg+xml') return `/api/static/image/ai-vectorized/${id}.svg`;
  return `/api/static/image/${id}.${ENDINGS[file.mimeType] ?? 'png'}`;
}
