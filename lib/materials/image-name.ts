import { removeExtension } from '../utils/file-name';

/** The service rejects longer names. */
const MAX_CLOUD_NAME_LENGTH = 200;

/** Longer than any useful name. The limit keeps lists of images small because they include all names. */
export const MAX_IMAGE_NAME_LENGTH = 1000;

interface ImageNames {
  readonly displayName: string | null;
  readonly originalName: string | null;
}

/** Whether a user has named the image. Other images have the name of their file, or a whole prompt as their name. */
export function isNamedByUser({ displayName, originalName }: ImageNames): boolean {
  if (!displayName || displayName.length > MAX_CLOUD_NAME_LENGTH) return false;
  return displayName !== removeExtension(originalName ?? '');
}
