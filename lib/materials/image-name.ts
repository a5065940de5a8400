import { removeExtension } from '../utils/file-name';

/** The service rejects longer names. */
const LONGEST_NAME = 200;

/** Longer than any useful name. The limit keeps lists of images small because they include all names. */
export const MAX_IMAGE_NAME_LENGTH = 1000;

interface ImageNames {
  readonly displayName: string | null;
  readonly originalName: string | null;
}

/** Whether a user has named the image. Other images have the name of their file, or a whole prompt as their name. */
export function isNamedByHand({ displayName, originalName }: ImageNames): boolean {
  if (!displayName || displayName.length > LONGEST_NAME) return false;
  return displayName !== removeExtension(originalName ?? '');
}
