// The picture that an image tool is to work on.
import type { Fields } from '../server/fields';
import { badRequest } from '../server/refusal';
import type { Account } from '../state/accounts';
import type { StoredImage } from '../state/images';

export interface ToolSource {
  readonly image: StoredImage;
  /**
   * What the caller calls the picture. Beside the key of a temporary upload this may be an id of the caller's own, by
   * which it will ask for the results.
   */
  readonly id: string;
}

const KEY_PREFIX = 'temporary/';

export const getStorageKey = ({ id }: StoredImage): string => KEY_PREFIX + id;

export function findSource({ images }: Account, id: string | undefined, key: string | undefined): ToolSource {
  const image = key?.startsWith(KEY_PREFIX) ? images.get(key.slice(KEY_PREFIX.length)) : images.get(id ?? '');
  if (!image) throw badRequest('The source image was not found. Please choose it again.');
  return { image, id: id ?? image.id };
}

export const readSource = (account: Account, sent: Fields): ToolSource =>
  findSource(account, sent.optionalText('sourceImageId'), sent.optionalText('sourceImageR2Key'));

/** What a result of the picture is called in lists. */
export const describeSource = (image: StoredImage): string =>
  image.displayName ?? (image.kind === 'ai' ? image.prompt : image.filename.replace(/\.\w+$/, ''));
