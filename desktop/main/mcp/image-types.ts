import { imageMimeTypeOfName, normalizeMimeType } from '@/lib/utils/image/image-format';

const getPath = (url: string): string => URL.parse(url)?.pathname ?? url.split('?')[0] ?? '';

export const hasImageEnding = (url: string): boolean => imageMimeTypeOfName(getPath(url)) !== undefined;

/** Infers the type from the URL, for responses that don't name one. */
export function inferImageMimeType(url: string): string {
  const [, declared] = /^data:(image\/[^;,]+)/i.exec(url) ?? [];
  return declared ? normalizeImageMimeType(declared, '') : (imageMimeTypeOfName(getPath(url)) ?? 'image/png');
}

export function normalizeImageMimeType(value: string | null | undefined, url: string): string {
  const type = normalizeMimeType(value);
  return type.startsWith('image/') && type !== 'image/*' ? type : inferImageMimeType(url);
}
