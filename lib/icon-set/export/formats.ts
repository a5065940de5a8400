export type StillFormat = 'png' | 'webp' | 'avif';

/** Describes an export format. A new format needs a row below and a writer in `export-icon-set.ts`. */
export interface IconSetExportFormatTraits {
  /** A name that is the same in all languages, or the key of a translated text. */
  readonly label: { readonly name: string } | { readonly text: string };
  readonly icons: 'all' | 'still' | 'animated';
  readonly monochrome: boolean;
  /** The image format of still icons. */
  readonly imageFormat: StillFormat;
}

/** In the order in which tools list them. */
export const ICON_SET_EXPORTS = {
  png: { label: { text: 'defaultFormat' }, icons: 'all', monochrome: false, imageFormat: 'png' },
  webp: { label: { name: 'WebP' }, icons: 'all', monochrome: false, imageFormat: 'webp' },
  avif: { label: { name: 'AVIF' }, icons: 'all', monochrome: false, imageFormat: 'avif' },
  apng: { label: { text: 'animatedOnly' }, icons: 'animated', monochrome: false, imageFormat: 'png' },
  svg: { label: { text: 'svg' }, icons: 'all', monochrome: false, imageFormat: 'png' },
  font: { label: { text: 'font' }, icons: 'still', monochrome: true, imageFormat: 'png' },
  'sprite-png': { label: { text: 'spritePng' }, icons: 'still', monochrome: false, imageFormat: 'png' },
  'sprite-svg': { label: { text: 'spriteSvg' }, icons: 'still', monochrome: false, imageFormat: 'png' },
} as const satisfies Readonly<Record<string, IconSetExportFormatTraits>>;

export type IconSetExportFormat = keyof typeof ICON_SET_EXPORTS;

export const ICON_SET_EXPORT_FORMATS = Object.keys(ICON_SET_EXPORTS) as readonly IconSetExportFormat[];

export function isIconSetExportFormat(value: unknown): value is IconSetExportFormat {
  return typeof value === 'string' && Object.hasOwn(ICON_SET_EXPORTS, value);
}

/** Lists the formats that suit a set, beginning with those that support all icons. */
export function listFittingFormats(isAnimated: boolean, isMonochrome: boolean): readonly IconSetExportFormat[] {
  const fits = (format: IconSetExportFormat) => isMonochrome || !ICON_SET_EXPORTS[format].monochrome;
  const listFormatsFor = (icons: IconSetExportFormatTraits['icons']) =>
    ICON_SET_EXPORT_FORMATS.filter((format) => ICON_SET_EXPORTS[format].icons === icons && fits(format));
  return [...listFormatsFor('all'), ...listFormatsFor(isAnimated ? 'animated' : 'still')];
}
