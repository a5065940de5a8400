// What pages and workers say to each other. A page never sends pixels around: it says how an image comes about, and
// the worker that made the image keeps it for the next step.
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
  /** Scaled to a square of `size` pixels, sharpened for that size if asked. */
  | { readonly step: 'scale'; readonly drawing: number; readonly size: number; readonly sharpen: boolean }
  | { readonly step: 'decode'; readonly file: Blob }
  /** Drawn whole at a place on a transparent canvas. */
  | { readonly step: 'place'; readonly of: ImageRecipe; readonly canvas: Size; readonly at: Place }
  /** Over another image of the same size. */
  | { readonly step: 'cover'; readonly of: ImageRecipe; readonly background: Blob }
  /** All black, with the alpha it has. */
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

/** What a worker can answer about an image. */
export interface RasterOutputs {
  /** The image is only made. */
  nothing: undefined;
  size: Size;
  pixels: PixelImage;
  bounds: PixelBounds | null;
  png: FileBytes;
  quickPng: FileBytes;
  webp: FileBytes;
  /** RGB, over white. */
  opaquePng: FileBytes;
}

export interface SentDrawing {
  readonly id: number;
  /** Large ones travel as bitmaps: the page would stand still while it reads their pixels. */
  readonly image: PixelImage | ImageBitmap;
}

/** Images larger than this take hundreds of megabytes while they are made. */
export const LARGE_PIXELS = 1536 * 1536;

/** The drawings that a worker keeps may have so many bytes together: six of the usual size. */
const KEPT_BYTES = 6 * 4 * 1024 * 1024;

/** Adds a drawing to those kept and drops the oldest beyond the limit. Page and worker both do so, and stay equal. */
export function keepDrawing<Drawing extends { readonly bytes: number }>(
  drawings: readonly Drawing[],
  drawing: Drawing,
): Drawing[] {
  const kept = [...drawings, drawing];
  while (kept.length > 1 && kept.reduce((sum, { bytes }) => sum + bytes, 0) > KEPT_BYTES) kept.shift();
  return kept;
}

export interface RasterRequest {
  readonly id: number;
  readonly recipe: ImageRecipe;
  readonly output: keyof RasterOutputs;
  /** Sent along when the worker hasn't got it. */
  readonly drawing?: SentDrawing;
}

export type RasterAnswer = { readonly id: number } & (
  | { readonly output: RasterOutputs[keyof RasterOutputs] }
  | { readonly error: string }
);
