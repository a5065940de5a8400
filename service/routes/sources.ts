// Finds the source image of an AI tool.
import type { Fields } from '../server/fields';
import { badRequest } from '../server/refusal';
import type { Account } from '../state/accounts';
import type { StoredImage } from '../state/images';

export interface ToolSource {
  readonly image: StoredImage;
  /**
   * The id by which the client will request the results. For a temporary upload, this may be a local id of the client.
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

export const readSource = (account: Account, fields: Fields): ToolSource =>
  findSource(account, fields.optionalText('sourceImageId'), fields.optionalText('sourceImageR2Key'));

/** The prompt of a tool that has none: the name of its source image. */
export function describeSource(image: StoredImage): string {
  if (image.displayName !== null) return image.displayName;
  return image.kind === 'ai'
    ? image.generationMeta?.userDescription || image.prompt
    : image.filename.replace(/\.\w+$/, '');
}
