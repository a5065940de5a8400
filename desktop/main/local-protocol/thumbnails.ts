// Thumbnails for the lists of the library. Photos are shrunk on request; for images that only the browser can draw, the
// stored result is used.
import { stat } from 'node:fs/promises';
import { extname } from 'node:path';
import type { Bytes } from '@/desktop/shared/data';
import type { Shell, Size } from '@/desktop/shell/types';
import { BoundedCache } from '@/lib/utils/image/bounded-cache';
import { getAssetHash, type SmallImages } from '../store/small-images';
import { TaskLimiter } from '../task-limiter';
import { isPlainPhoto, isSmallImage } from './image-head';

type ThumbnailShell = Pick<Shell, 'app' | 'images'>;

const THUMBNAIL_SIZE = 384;
const BOUNDS: Size = { width: THUMBNAIL_SIZE, height: THUMBNAIL_SIZE };
const MAX_RENDERS = 2;
const EXTENSIONS = ['.png', '.jpg', '.jpeg'];

/** The system's image service makes PNG. Our own code makes WebP: ten times smaller, and also available on Linux. */
export type ThumbnailFormat = 'png' | 'webp';

/** 'itself': show the original image. 'later': not drawn yet. 'none': it can't be drawn. */
export type Thumbnail = Bytes | 'itself' | 'later' | 'none';

export class MaterialThumbnails {
  readonly #shell: ThumbnailShell;
  readonly #smallImages: SmallImages;
  readonly #cache = new BoundedCache<Bytes>({ maxEntries: 64, maxBytes: 8 * 1024 * 1024, ttlMs: 60_000 });
  readonly #running = new Map<string, Promise<Bytes | null>>();
  readonly #renders = new TaskLimiter(MAX_RENDERS);

  constructor(shell: ThumbnailShell, smallImages: SmallImages) {
    this.#shell = shell;
    this.#smallImages = smallImages;
  }

  async getMaterialThumbnail(filePath: string, format: ThumbnailFormat = 'png'): Promise<Thumbnail> {
    const { platform } = this.#shell.app;
    const isSupported = format === 'webp' || platform === 'darwin' || platform === 'win32';
    const isPhoto = EXTENSIONS.includes(extname(filePath).toLowerCase());
    const shrunk = isSupported && isPhoto ? await this.#renderOnce(filePath, format).catch(() => null) : null;
    return shrunk ?? (format === 'webp' ? this.#findStored(filePath) : 'itself');
  }

  async renderThumbnail(filePath: string, format: ThumbnailFormat = 'png'): Promise<Bytes | null> {
    if (!(await isPlainPhoto(filePath).catch(() => false))) return null;
    return this.#renders.run(async () => {
      try {
        return format === 'png' ? await this.#shrink(filePath) : await this.#shell.images.preview(filePath, BOUNDS);
      } catch {
        return null;
      }
    });
  }

  async #findStored(filePath: string): Promise<Thumbnail> {
    const hash = getAssetHash(filePath);
    switch (this.#smallImages.find(hash)) {
      case 'picture':
        return (await this.#smallImages.read(hash)) ?? 'later';
      case 'whole':
        return 'itself';
      case null:
        return (await isSmallImage(filePath).catch(() => true)) ? 'itself' : 'later';
      default:
        return 'none';
    }
  }

  async #renderOnce(filePath: string, format: ThumbnailFormat): Promise<Bytes | null> {
    const { size, mtimeMs, ctimeMs } = await stat(filePath);
    const key = JSON.stringify([filePath, size, mtimeMs, ctimeMs, format]);
    const cached = this.#cache.get(key);
    if (cached) return cached;
    let rendering = this.#running.get(key);
    if (!rendering) {
      rendering = this.renderThumbnail(filePath, format)
        .then((thumbnail) => {
          if (thumbnail) this.#cache.set(key, thumbnail, thumbnail.byteLength);
          return thumbnail;
        })
        .finally(() => this.#running.delete(key));
      this.#running.set(key, rendering);
    }
    return rendering;
  }

  async #shrink(filePath: string): Promise<Bytes | null> {
    const image = await this.#shell.images.thumbnail(filePath, BOUNDS);
    if (image.isEmpty) return null;
    const { width, height } = image.size;
    const isSmall = width <= THUMBNAIL_SIZE && height <= THUMBNAIL_SIZE;
    const thumbnail = isSmall ? image : await image.resize(fit(image.size));
    return new Uint8Array(thumbnail.toPng());
  }
}

function fit({ width, height }: Size): Size {
  const scale = Math.min(1, THUMBNAIL_SIZE / width, THUMBNAIL_SIZE / height);
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
}
