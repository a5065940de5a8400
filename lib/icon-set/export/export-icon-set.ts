import { escapeMarkup } from '@/lib/utils/escape-markup';
import { mapConcurrently } from '@/lib/utils/map-concurrently';
import { MAX_WORKERS } from '@/lib/utils/worker-pool';
import type { IconSetCrop } from '../crops';
import type { IconSetSpec } from '../icon-set-spec';
import { resizeSvg } from '../svg-document';
import { iconWorkers } from '../worker';
import type { ExportFile } from '../worker/write-zip';
import { encodeIconSetImage, type IconSetFileFormat } from './encode-image';
import { describeGroups, type ExportGroup, listExportGroups } from './export-groups';
import { ICON_SET_EXPORTS, type IconSetExportFormat } from './formats';
import { findGlyph, makeFontFiles } from './icon-font';
import { type IconSetExportOptions, validateSetExportOptions } from './options';
import { writePreviewPage } from './preview-page';
import { exportIconSetSprite } from './sprite-sheets';
import { buildIconSetSymbolSprite } from './symbol-sprite';
import { flattenSvgCrop, vectorizeIconSetCrops } from './vectorize-crops';

export interface IconSetExportFile {
  readonly scale: number;
  readonly size: number;
  readonly path: string;
  readonly format: IconSetFileFormat;
}

type ExportWriter<Format> = (
  spec: IconSetSpec,
  crops: readonly IconSetCrop[],
  format: Format,
  signal?: AbortSignal,
  onProgress?: (done: number) => void,
  options?: IconSetExportOptions,
) => Promise<Blob>;

const WRITERS: { readonly [Format in IconSetExportFormat]: ExportWriter<Format> } = {
  png: exportSingleIcons,
  webp: exportSingleIcons,
  avif: exportSingleIcons,
  apng: exportSingleIcons,
  svg: exportSingleIcons,
  font: exportSingleIcons,
  'sprite-png': exportIconSetSprite,
  'sprite-svg': exportIconSetSprite,
};

/**
 * Exports the icons as an archive, with a manifest for programs and a preview page for people. `onProgress` gets the
 * number of finished icons. For SVG and fonts it counts up twice because the icons are traced first.
 */
export async function exportIconSet<Format extends IconSetExportFormat>(
  spec: IconSetSpec,
  crops: readonly IconSetCrop[],
  format: Format,
  signal?: AbortSignal,
  onProgress?: (done: number) => void,
  options?: IconSetExportOptions,
): Promise<Blob> {
  const { icons, monochrome } = ICON_SET_EXPORTS[format];
  if (crops.length === 0) throw new Error('Select at least one icon');
  if (icons === 'still' && crops.some(({ animation }) => animation)) {
    throw new Error('Select only static icons for fonts and sprites');
  }
  if (icons === 'animated' && crops.some(({ animation }) => !animation)) {
    throw new Error('APNG is available only for animated icons');
  }
  if (options) validateSetExportOptions(options);
  signal?.throwIfAborted();
  if (monochrome && spec.appearance !== 'monochrome') throw new Error('Icon fonts require monochrome artwork');
  return WRITERS[format](spec, crops, format, signal, onProgress, options);
}

async function exportSingleIcons(
  spec: IconSetSpec,
  crops: readonly IconSetCrop[],
  format: IconSetExportFormat,
  signal?: AbortSignal,
  onProgress?: (done: number) => void,
  options?: IconSetExportOptions,
): Promise<Blob> {
  const hasVectors = format === 'svg' || format === 'font';
  const groups = listExportGroups(options?.groups, crops);
  const icons = hasVectors ? await traceIcons(crops, format, signal, onProgress) : crops;
  let done = 0;
  const exported = await mapConcurrently(icons, MAX_WORKERS, async (crop) => {
    const icon = await makeIcon(crop, findGroup(groups, crop), format, signal, options);
    onProgress?.(++done);
    return icon;
  });
  const files = exported.flatMap((icon) => icon.contents);
  if (hasVectors) {
    const still = icons.filter(({ animation }) => !animation);
    const sprite = await buildIconSetSymbolSprite(still, spec.appearance === 'monochrome', signal);
    files.push(['sprite.svg', new Blob([sprite], { type: 'image/svg+xml' })]);
  }
  if (format === 'font') files.push(...(await makeFontFiles(icons, signal)));
  files.push(writeManifest(spec, exported, groups, format, options), [
    'preview.html',
    writePreview(spec, exported, format),
  ]);
  return iconWorkers.run({ task: 'zip', files }, signal);
}

/** Returns the icons in the order of the set, with animated ones unchanged. */
async function traceIcons(
  crops: readonly IconSetCrop[],
  format: 'svg' | 'font',
  signal: AbortSignal | undefined,
  onProgress: ((done: number) => void) | undefined,
): Promise<IconSetCrop[]> {
  const still = crops.filter(({ animation }) => !animation);
  const sources =
    format === 'font' ? await mapConcurrently(still, MAX_WORKERS, (crop) => flattenSvgCrop(crop, signal)) : still;
  const traced = await vectorizeIconSetCrops(sources, signal, onProgress);
  return [...traced, ...crops.filter(({ animation }) => animation)].sort((a, b) => a.index - b.index);
}

interface ExportedIcon {
  readonly crop: IconSetCrop;
  readonly group: ExportGroup | undefined;
  readonly files: readonly IconSetExportFile[];
  readonly svgPath: string | undefined;
  readonly contents: readonly ExportFile[];
}

const findGroup = (groups: readonly ExportGroup[], { index }: IconSetCrop) =>
  groups.find((group) => group.crops.some((crop) => crop.index === index));

const sortScales = ({ scales }: IconSetExportOptions) => scales.toSorted((a, b) => a - b);

async function makeIcon(
  crop: IconSetCrop,
  group: ExportGroup | undefined,
  exportFormat: IconSetExportFormat,
  signal: AbortSignal | undefined,
  options: IconSetExportOptions | undefined,
): Promise<ExportedIcon> {
  const { size = crop.size } = options ?? {};
  const format = chooseFileFormat(crop, exportFormat, options);
  const name = `${group?.folder ?? ''}${crop.fileName}`;
  const files: IconSetExportFile[] = [];
  const contents: ExportFile[] = [];
  for (const scale of options ? sortScales(options) : [1]) {
    signal?.throwIfAborted();
    const path = `${format}/${name}${scale === 1 ? '' : `@${scale}x`}.${format}`;
    files.push({ scale, size: size * scale, path, format });
    contents.push([path, await encodeIconSetImage(crop, size * scale, format, signal)]);
  }
  const hasVector = exportFormat === 'svg' || exportFormat === 'font';
  const svgPath = hasVector && !crop.animation && crop.svg ? `svg/${name}.svg` : undefined;
  if (svgPath && crop.svg) contents.push([svgPath, new Blob([resizeSvg(crop.svg, size)], { type: 'image/svg+xml' })]);
  return { crop, group, files, svgPath, contents };
}

function chooseFileFormat(
  { animation }: IconSetCrop,
  format: IconSetExportFormat,
  options: IconSetExportOptions | undefined,
): IconSetFileFormat {
  if (!animation) return ICON_SET_EXPORTS[format].imageFormat;
  if (format === 'apng') return 'apng';
  return options?.animatedFormat ?? (format === 'webp' ? 'webp' : 'apng');
}

function writeManifest(
  { name, appearance, style }: IconSetSpec,
  icons: readonly ExportedIcon[],
  groups: readonly ExportGroup[],
  format: IconSetExportFormat,
  options: IconSetExportOptions | undefined,
): ExportFile {
  const manifest = {
    version: 1,
    name,
    appearance,
    style,
    baseSize: options?.size,
    scales: options && sortScales(options),
    groups: describeGroups(groups),
    icons: icons.map((icon) => describeIcon(icon, format, options)),
  };
  return ['manifest.json', new Blob([JSON.stringify(manifest, null, 2)], { type: 'application/json' })];
}

function describeIcon(
  { crop, group, files, svgPath }: ExportedIcon,
  format: IconSetExportFormat,
  options: IconSetExportOptions | undefined,
) {
  const durations = crop.animation?.frames.map(({ durationMs }) => durationMs);
  const glyph = format === 'font' ? findGlyph(crop.index) : undefined;
  return {
    name: crop.name,
    id: crop.fileName,
    size: options?.size ?? crop.size,
    sourceSize: crop.size,
    files,
    png: files.filter((file) => file.format === 'png'),
    animation: durations && {
      frameCount: durations.length,
      durationMs: durations.reduce((sum, duration) => sum + duration, 0),
      frameDurationsMs: durations,
      loop: 0,
    },
    group: group?.id,
    svg: svgPath,
    codepoint: glyph?.codePoint,
    font: glyph && `${glyph.file}.woff`,
  };
}

const PREVIEW_SIDE = 48;

function writePreview({ name }: IconSetSpec, icons: readonly ExportedIcon[], format: IconSetExportFormat): Blob {
  return writePreviewPage({
    title: name,
    imageSide: PREVIEW_SIDE,
    styleSheet: format === 'font' ? 'iconfont.css' : undefined,
    style: `img{width:${PREVIEW_SIDE}px;height:${PREVIEW_SIDE}px;object-fit:contain}.glimbra{font-size:${PREVIEW_SIDE}px}`,
    figures: icons.map(({ crop, files, svgPath }) => ({
      image:
        format === 'font'
          ? `<i class="glimbra ${crop.fileName}" aria-hidden="true"></i>`
          : `<img src="${svgPath ?? files[0]?.path}" alt="">`,
      caption: `${escapeMarkup(crop.name)}<br><code>${crop.fileName}</code>`,
    })),
  });
}
