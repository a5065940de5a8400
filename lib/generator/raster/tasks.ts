// What the workers can do. Each task is a pure step from pixels to pixels or to a file.
import type { QuantizeOptions } from './types';

export interface RasterTasks {
  /** Scales a drawing, which the worker keeps, to a square of `size` pixels. */
  resize: { input: { drawing: KeptDrawing; size: number; sharpen: boolean }; output: ImageData };
  /** Draws the whole image at a place on a transparent canvas. */
  place: { input: { image: ImageData; canvas: Size; at: Place }; output: ImageData };
  quantize: { input: { image: ImageData; options: QuantizeOptions }; output: QuantizedImage };
  encode: { input: { image: ImageData; type: 'image/png' | 'image/webp' }; output: Blob };
  /** An RGB PNG of the image over white. */
  flatten: { input: { image: ImageData }; output: Blob };
  decode: { input: { file: Blob }; output: ImageData };
}

export type RasterTaskName = keyof RasterTasks;

/** A drawing by number; its pixels travel only to a worker that hasn't got them. */
export interface KeptDrawing {
  readonly id: number;
  readonly image?: ImageData;
}

export interface QuantizedImage {
  readonly file: Blob;
  /** The pixels with their reduced colours. */
  readonly image: ImageData;
}

export interface Size {
  readonly width: number;
  readonly height: number;
}

export interface Place extends Size {
  readonly x: number;
  readonly y: number;
}

/** How many drawings a worker keeps; the oldest goes first. The pool counts along. */
export const KEPT_DRAWINGS = 4;

export type RasterRequest = {
  [Name in RasterTaskName]: { readonly task: Name; readonly input: RasterTasks[Name]['input'] };
}[RasterTaskName];

export type RasterAnswer = { readonly output: RasterTasks[RasterTaskName]['output'] } | { readonly error: string };
