// What pages and workers say to each other. A page never sends pixels around: it says how an image comes about, and
// the worker that made the image keeps it for the next step.
import type { ProcessingOptions } from '../processing-options';
import type { GlassImageName } from '../scene/types';
import type { PixelBounds, QuantizeOptions } from './types';

export interface Size {
  readonly width: number;
  readonly height: number;
}

export interface Place extends Size {
  readonly x: number;
  readonly y: number;
}

/** Each step starts from a drawing, a file or the image of another recipe. The key names the image. */
export type ImageRecipe = { readonly key: string } & (
  | { readonly step: 'take'; readonly drawing: number }
  | {
      readonly step: 'paint';
      readonly picture: number;
      readonly style: ProcessingOptions;
      readonly size: number;
    }
  /** Scaled to a square of `size` pixels, sharpened for that size if asked. */
  | { readonly step: 'scale'; readonly drawing: number; readonly size: number; readonly sharpen: boolean }
  /** Shrunk to `side` pixels at most if given. */
  | { readonly step: 'decode'; readonly file: Blob; readonly side?: number }
  /** Drawn whole at a place on a transparent canvas, to whose edges "extend" continues those of an opaque picture. */
  | { readonly step: 'place' | 'extend'; readonly of: ImageRecipe; readonly canvas: Size; readonly at: Place }
  /** Over another image of the same size. */
  | { readonly step: 'cover'; readonly of: ImageRecipe; readonly background: Blob }
  /** All black, but for the ground of an opaque tile. */
  | { readonly step: 'blacken'; readonly of: ImageRecipe }
  | { readonly step: 'quantize'; readonly of: ImageRecipe; readonly options: QuantizeOptions }
);

/** The pixels of an image as RGBA bytes; page and worker hand them over without copying. */
export interface PixelImage extends Size {
  readonly data: Uint8ClampedArray<ArrayBuffer>;
}

/** A finished file. */
export interface FileBytes {
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly type: string;
}

/** Data URLs of what the glass overlay is made of. */
export type GlassFiles = Readonly<Record<GlassImageName, string>>;

/** What a worker can answer about an image. */
export interface RasterOutputs {
  /** The image is only made. */
  nothing: undefined;
  size: Size;
  pixels: PixelImage;
  /** A new drawing or picture for other workers. This one keeps it as `keepAs` says. */
  shared: Omit<SharedImage, 'id'>;
  bounds: PixelBounds | null;
  /** Of a `paint` recipe only. */
  glass: GlassFiles;
  png: FileBytes;
  quickPng: FileBytes;
  webp: FileBytes;
  /** RGB, over white. */
  opaquePng: FileBytes;
}

/**
 * An image for several workers: a drawing, or a source at about the size in which it is drawn. The page only hands it
 * around. The pixels of large ones lie with the browser: copying them would hold up the page.
 */
export interface SharedImage extends Size {
  readonly id: number;
  /** RGBA bytes. */
  readonly pixels: Uint8ClampedArray<ArrayBuffer> | Blob;
}

/** Images larger than this take hundreds of megabytes while they are made. */
export const LARGE_PIXELS = 1536 * 1536;

/** Up to here it takes a millisecond to copy an image, and many times as long to read it from a file. */
export const QUICK_BYTES = 4 * 1024 * 1024;

/** The drawings that a worker keeps may have so many bytes together: six of the usual size. So may the pictures. */
const KEPT_BYTES = 6 * 4 * 1024 * 1024;

/** Adds an image to those kept and drops the oldest beyond the limit. Page and worker both do so, and stay equal. */
export function keepRecent<Image extends { readonly bytes: number }>(images: readonly Image[], image: Image): Image[] {
  const kept = [...images, image];
  while (kept.length > 1 && kept.reduce((sum, { bytes }) => sum + bytes, 0) > KEPT_BYTES) kept.shift();
  return kept;
}

/** An entry in the lists of what a worker keeps. */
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
  /** Sent along when the worker hasn't got it. */
  readonly drawing?: SharedImage | undefined;
  readonly picture?: SharedImage | undefined;
}

export type RasterAnswer = { readonly id: number } & (
  | { readonly output: RasterOutputs[keyof RasterOutputs] }
  | { readonly error: string }
);
