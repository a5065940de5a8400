// The messages between a page and its eraser worker.
import type { PixelImage } from '@/lib/generator/raster/recipes';
import { type EraserOperation, eraseInPlace } from './magic-eraser';

export type MagicEraserRequest = EraserOperation & {
  /** Transferred to the worker. The response may reuse its memory. */
  readonly imageData: PixelImage;
};

export type MagicEraserResult =
  | { readonly type: 'complete'; readonly imageData: PixelImage; readonly hasChanges: boolean }
  | { readonly type: 'error'; readonly message: string };

const TYPES: readonly string[] = ['floodFill', 'rectangle', 'lasso'] satisfies EraserOperation['type'][];

export function handleMagicEraserRequest(request: MagicEraserRequest): MagicEraserResult {
  try {
    if (!TYPES.includes(request.type)) throw new Error('Unknown request type');
    return { type: 'complete', imageData: request.imageData, hasChanges: eraseInPlace(request.imageData, request) };
  } catch (error) {
    return { type: 'error', message: error instanceof Error ? error.message : 'Unknown error occurred' };
  }
}
