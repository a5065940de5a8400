/** Imports of pages without a host. */

import { readAsDataUrl } from '@/lib/utils/image/data-url';
import { loadPicture } from '@/lib/utils/image/load-picture';
import { createRandomToken } from '@/lib/utils/random-token';
import { captureAccount } from '../account/account-scope';
import { type BroughtImage, bringInImage } from './bring-in-image';

export interface PageImportOptions {
  /** Fails when it can't be stored: to have it later is what it is imported for. */
  readonly mustBeKept?: boolean;
}

/**
 * An image that can be stored nowhere is still there as long as the page. Fails for what is no picture, and when
 * somebody else is signed in at the end.
 */
export async function importFileInPage(
  file: File,
  { mustBeKept = false }: PageImportOptions = {},
): Promise<BroughtImage> {
  const account = captureAccount();
  const url = await readAsDataUrl(file);
  await loadPicture(url, `${file.name} is no picture`);
  const image = await bringInImage(file, account, { mayReuse: true }).catch((error): BroughtImage => {
    if (mustBeKept) throw error;
    console.warn('Failed to keep the image in this browser:', error);
    return { id: `local-${createRandomToken()}`, url };
  });
  if (!account.isCurrent()) throw new Error('The account has changed during the import');
  return image;
}
