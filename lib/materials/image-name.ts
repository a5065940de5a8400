import { removeExtension } from '../utils/file-name';

/** The service takes no longer ones. */
const LONGEST_NAME = 200;

/** More than anybody reads. Each list of images brings all names. */
export const MAX_IMAGE_NAME_LENGTH = 1000;

interface ImageNames {
  readonly displayName: string | null;
  readonly originalName: string | null;
}

/** Whether somebody has named the image: it isn't called after its file, nor by a whole prompt. */
export function isNamedByHand({ displayName, originalName }: ImageNames): boolean {
  if (!displayName || displayName.length > LONGEST_NAME) return false;
  return displayName !== removeExtension(originalName ?? '');
}
