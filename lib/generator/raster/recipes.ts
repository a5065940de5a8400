// The messages between pages and workers. A page describes how to make an image, and the worker that made it keeps the
// pixels for the next step.
import type { ProcessingOptions } from '../processing-options';
import type { GlassImageName } from '../scene/types';
import type { PixelBounds, QuantizeOptions } from './types';

export interface Size {
  readonly width: number;
  readonly height: number;
}

export interface Placement extends Size {
  readonly x: number;
  readonly y: number;
}

/**
 * Each step starts from a base icon, a source bitmap, a file or the image of another recipe. The key identifies the
 * result.
 */
export type ImageRecipe = { readonly key: string } & (
  | { readonly step: 'take'; readonly baseIconId: number }
  | {
      readonly step: 'paint';
      readonly sourceBitmapId: number;
      readonly style: ProcessingOptions;
      readonly size: number;
    }
  /** Scales a base icon to a square of `size` pixels, and sharpens it for that size if requested. */
  | { readonly step: 'scale'; readonly baseIconId: number; readonly size: number; readonly sharpen: boolean }
  /** Decodes a file, and shrinks the image to at most `side` pixels if given. */
  | { readonly step: 'decode'; readonly file: Blob; readonly side?: number }
  /** Draws the image at a place on a transparent canvas. "extend" repeats opaque edges up to those of the canvas. */
  | {
      readonly step: 'place' | 'extend';
      readonly of: ImageRecipe;
      readonly canvas: Size;
      readonly placement: Placement;
    }
  /** Draws the image over a background of the same size. */
  | { readonly step: 'cover'; readonly of: ImageRecipe; readonly background: Blob }
  /** Turns the image into a black silhouette, without the background of an opaque tile. */
  | { readonly step: 'blacken'; readonly of: ImageRecipe }
  | { readonly step: 'quantize'; readonly of: ImageRecipe; readonly options: QuantizeOptions }
);

/** An image as RGBA bytes, which page and worker transfer without copying. */
export interface PixelImage extends Size {
  readonly data: Uint8ClampedArray<ArrayBuffer>;
}

export interface FileBytes {
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly type: string;
}

/** Data URLs of the images that make up the glass overlay. */
export type GlassFiles = Readonly<Record<GlassImageName, string>>;

/** The outputs that a page can request for an image. */
export interface RasterOutputs {
  /** Only makes the image, for later requests. */
  nothing: undefined;
  size: Size;
  pixels: PixelImage;
  /** A new base icon or source bitmap for other workers. The worker that made it keeps it under the id in `keepAs`. */
  shared: Omit<SharedImage, 'id'>;
  bounds: PixelBounds | null;
  /** For `paint` recipes only. */
  glass: GlassFiles;
  png: FileBytes;
  quickPng: FileBytes;
  webp: FileBytes;
  /** RGB, over white. */
  opaquePng: FileBytes;
}

/**
 * An image for several workers: a base icon, which is painted once and scaled down to the requested sizes, or a source
 * bitmap, which is the decoded source at about the size in which it is drawn. The page only passes them on. Large ones
 * are Blobs because copying their pixels would block the page.
 */
export interface SharedImage extends Size {
  readonly id: number;
  /** RGBA bytes. */
  readonly pixels: Uint8ClampedArray<ArrayBuffer> | Blob;
}

/** Images larger than this take hundreds of megabytes while they are made. */
export const LARGE_PIXELS = 1536 * 1536;

/** Up to this size, copying an image takes a millisecond, and reading it from a Blob takes many times as long. */
export const QUICK_BYTES = 4 * 1024 * 1024;

/** The limit for all base icons that a worker keeps: six of the usual size. The same applies to its source bitmaps. */
const KEPT_BYTES = 6 * 4 * 1024 * 1024;

/** Adds an image and drops the oldest ones beyond the limit. Page and worker call this, so that their lists match. */
export function keepRecent<Image extends { readonly bytes: number }>(images: readonly Image[], image: Image): Image[] {
  const kept = [...images, image];
  while (kept.length > 1 && kept.reduce((sum, { bytes }) => sum + bytes, 0) > KEPT_BYTES) kept.shift();
  return kept;
}

/** An entry in the lists of images that a worker keeps. */
export interface KeptImage {
  readonly id: number;
  readonly bytes: number;
}

export const describeImage = ({ id, width, height }: SharedImage): KeptImage => ({ id, bytes: 4 * width * height });

export interface RasterRequest {
  readonly id: number;
  readonly recipe: ImageRecipe;
  readonly output: keyof RasterOutputs;
  readonly keepAs?: KeptImage | undefined;
  /** Set when the worker doesn't have the base icon or source bitmap yet. */
  readonly baseIcon?: SharedImage | undefined;
  readonly sourceBitmap?: SharedImage | undefined;
}

export type RasterResponse = { readonly id: number } & (
  | { readonly output: RasterOutputs[keyof RasterOutputs] }
  | { readonly error: string }
);
