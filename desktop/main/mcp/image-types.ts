const TYPES_BY_ENDING: readonly (readonly [RegExp, string])[] = [
  [/\.png$/, 'image/png'],
  [/\.webp$/, 'image/webp'],
  [/\.jpe?g$/, 'image/jpeg'],
  [/\.svgz?$/, 'image/svg+xml'],
  [/\.gif$/, 'image/gif'],
  [/\.avif$/, 'image/avif'],
  [/\.ico$/, 'image/x-icon'],
  [/\.bmp$/, 'image/bmp'],
  [/\.tiff?$/, 'image/tiff'],
];

const getPath = (url: string): string => (URL.parse(url)?.pathname ?? url.split('?')[0] ?? '').toLowerCase();

export const hasImageEnding = (url: string): boolean => TYPES_BY_ENDING.some(([ending]) => ending.test(getPath(url)));

/** By the address, when an answer doesn't say what it is. */
export function inferImageMimeType(url: string): string {
  const [, declared] = /^data:(image\/[^;,]+)/i.exec(url) ?? [];
  if (declared) return normalizeImageMimeType(declared, '');
  return TYPES_BY_ENDING.find(([ending]) => ending.test(getPath(url)))?.[1] ?? 'image/png';
}

export function normalizeImageMimeType(value: string | null | undefined, url: string): string {
  const type = (value ?? '').split(';')[0]?.trim().toLowerCase() ?? '';
  if (type === 'image/jpg') return 'image/jpeg';
  return type.startsWith('image/') && type !== 'image/*' ? type : inferImageMimeType(url);
}
