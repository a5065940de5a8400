import type { DrawableFormat } from './image-format';

/** What the service and the pages can still handle. */
export const MAX_FILE_BYTES = 200 * 1024 * 1024;

export interface ReadableImage {
  readonly format: DrawableFormat;
  readonly mimeType: string;
}
