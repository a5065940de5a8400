// Small pictures for the lists of the library, made by the system's own image service where there is one.
import { type FileHandle, open, readFile, stat } from 'node:fs/promises';
import { extname } from 'node:path';
import type { Bytes } from '@/desktop/shared/data';
import type { Shell, Size } from '@/desktop/shell/types';
import { BoundedCache } from '@/lib/utils/image/bounded-cache';
import { drawSmall } from '../image-import/drawing-trial';
import { previewDrawing } from '../image-import/image-gate';

type ThumbnailShell = Pick<Shell, 'app' | 'images'>;

const THUMBNAIL_SIZE = 384;
const BOUNDS: Size = { width: THUMBNAIL_SIZE, height: THUMBNAIL_SIZE };
const MAX_RENDERS = 2;
const EXTENSIONS = ['.png', '.jpg', '.jpeg'];
const DRAWING = '.svg';

/** PNG comes from the system's image service, WebP from our own code: it is ten times smaller, and there on Linux too. */
export type ThumbnailForm = 'png' | 'webp';

export class MaterialThumbnails {
  readonly #shell: ThumbnailShell;
  readonly #cache = new BoundedCache<Bytes>({ maxEntries: 64, maxBytes: 8 * 1024 * 1024, ttlMs: 60_000 });
  readonly #running = new Map<string, Promise<Bytes | null>>();
  readonly #waiting: (() => void)[] = [];
  #renders = 0;

  constructor(shell: ThumbnailShell) {
    this.#shell = shell;
  }

  /** Null: show the image itself. */
  async getMaterialThumbnail(filePath: string, form: ThumbnailForm = 'png'): Promise<Bytes | null> {
    const { platform } = this.#shell.app;
    const isSupported = form === 'webp' || platform === 'darwin' || platform === 'win32';
    const extensions = form === 'webp' ? [...EXTENSIONS, DRAWING] : EXTENSIONS;
    if (!isSupported || !extensions.includes(extname(filePath).toLowerCase())) return null;
    try {
      const { size, mtimeMs, ctimeMs } = await stat(filePath);
      const key = JSON.stringify([filePath, size, mtimeMs, ctimeMs, form]);
      return this.#cache.get(key) ?? (await this.#renderOnce(key, filePath, form));
    } catch {
      return null;
    }
  }

  async renderThumbnail(filePath: string, form: ThumbnailForm = 'png'): Promise<Bytes | null> {
    if (extname(filePath).toLowerCase() === DRAWING) return previewDrawing(filePath, await readFile(filePath));
    const still = await findStillImage(filePath).catch(() => null);
    if (still === 'huge') return form === 'webp' ? drawSmall(filePath) : null;
    if (!still) return null;
    await this.#takeSlot();
    try {
      return form === 'png' ? await this.#shrink(filePath) : await this.#shell.images.preview(filePath, BOUNDS);
    } catch {
      return null;
    } finally {
      this.#releaseSlot();
    }
  }

  #renderOnce(key: string, filePath: string, form: ThumbnailForm): Promise<Bytes | null> {
    let rendering = this.#running.get(key);
    if (!rendering) {
      rendering = this.renderThumbnail(filePath, form)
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

  /** In the order of arrival. */
  async #takeSlot(): Promise<void> {
    if (this.#renders < MAX_RENDERS) this.#renders++;
    else await new Promise<void>((resolve) => this.#waiting.push(resolve));
  }

  /** The next in line takes the slot over. */
  #releaseSlot(): void {
    const next = this.#waiting.shift();
    if (next) next();
    else this.#renders--;
  }
}

function fit({ width, height }: Size): Size {
  const scale = Math.min(1, THUMBNAIL_SIZE / width, THUMBNAIL_SIZE / height);
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
}

const HEAD_LENGTH = 24;
const PNG_SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);
const JPEG_START = Buffer.from([0xff, 0xd8, 0xff]);
const MAX_CHUNKS = 128;

/** Goes by the content. Null also for a moving PNG: it would stand still as a thumbnail. */
async function findStillImage(filePath: string): Promise<'usual' | 'huge' | null> {
  const file = await open(filePath);
  try {
    const head = await read(file, 0, HEAD_LENGTH);
    if (!head) return null;
    if (head.subarray(0, JPEG_START.length).equals(JPEG_START)) {
      return (await isSmallOrPlainJpeg(file)) ? 'usual' : 'huge';
    }
    const isPng = head.subarray(0, 8).equals(PNG_SIGNATURE) && head.toString('latin1', 12, 16) === 'IHDR';
    const pixels = head.readUInt32BE(16) * head.readUInt32BE(20);
    if (!isPng || pixels === 0 || !(await isStillPng(file))) return null;
    const isInterlaced = (await read(file, 28, 1))?.[0] === 1;
    return isInterlaced && pixels > MAX_HELD_PIXELS ? 'huge' : 'usual';
  } finally {
    await file.close();
  }
}

/** Pictures that sharpen as they load can't be read in strips: all their pixels would lie in the host's memory at once. */
const MAX_HELD_PIXELS = 50_000_000;
const PLAIN_FRAMES: readonly number[] = [0xc0, 0xc1];
const PROGRESSIVE_FRAME = 0xc2;

async function isSmallOrPlainJpeg(file: FileHandle): Promise<boolean> {
  let position = JPEG_START.length - 1;
  for (let part = 0; part < MAX_CHUNKS; part++) {
    const head = await read(file, position, 9);
    const marker = head?.[1] ?? 0;
    if (!head || PLAIN_FRAMES.includes(marker)) return true;
    if (marker === PROGRESSIVE_FRAME) return head.readUInt16BE(5) * head.readUInt16BE(7) <= MAX_HELD_PIXELS;
    position += 2 + head.readUInt16BE(2);
  }
  return true;
}

/** What makes a PNG move is announced before the image data. */
async function isStillPng(file: FileHandle): Promise<boolean> {
  let position = PNG_SIGNATURE.length;
  for (let chunk = 0; chunk < MAX_CHUNKS; chunk++) {
    const head = await read(file, position, 8);
    const type = head?.toString('latin1', 4, 8);
    if (!head || type === 'acTL') return false;
    if (type === 'IDAT') return true;
    position += head.readUInt32BE(0) + 12;
  }
  return false;
}

/** Null when the file ends before. */
async function read(file: FileHandle, position: number, length: number): Promise<Buffer | null> {
  const { bytesRead, buffer } = await file.read(Buffer.alloc(length), 0, length, position);
  return bytesRead === length ? buffer : null;
}
