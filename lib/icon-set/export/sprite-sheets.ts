import { escapeMarkup } from '@/lib/utils/escape-markup';
import type { IconSetCrop } from '../crops';
import type { IconSetSpec } from '../icon-set-spec';
import { iconWorkers } from '../worker';
import type { ExportFile } from '../worker/write-zip';
import { describeGroups, type ExportGroup, listExportGroups } from './export-groups';
import type { IconSetExportOptions } from './options';
import { writePreviewPage } from './preview-page';
import { type IconSetSpriteLayout, layoutSpriteGrid } from './sprite-layout';
import { buildIconSetSymbolSprite } from './symbol-sprite';
import { vectorizeIconSetCrops } from './vectorize-crops';

export interface IconSetSpriteVariant {
  readonly scale: number;
  readonly page: number;
  readonly path: string;
  readonly width: number;
  readonly height: number;
}

/** Exports the icons as one image per page and density, or as the symbols of a single SVG. */
export async function exportIconSetSprite(
  spec: IconSetSpec,
  crops: readonly IconSetCrop[],
  format: 'sprite-png' | 'sprite-svg',
  signal?: AbortSignal,
  onProgress?: (done: number) => void,
  options?: IconSetExportOptions,
): Promise<Blob> {
  signal?.throwIfAborted();
  const size = options?.size ?? crops[0]?.size ?? 0;
  const groups = listExportGroups(options?.groups, crops);
  const make = format === 'sprite-svg' ? makeSymbols : makePages;
  const { files, sprite, describeIcon, preview } = await make({
    spec,
    crops,
    size,
    scales: options ? options.scales.toSorted((a, b) => a - b) : [1],
    signal,
    onProgress,
  });
  const manifest = {
    version: 1,
    name: spec.name,
    appearance: spec.appearance,
    style: spec.style,
    baseSize: size,
    groups: describeGroups(groups),
    sprite,
    icons: crops.map((crop, position) => ({
      id: crop.fileName,
      name: crop.name,
      group: findGroupId(groups, crop),
      ...describeIcon(crop, position),
    })),
  };
  const { drawIcon, ...page } = preview;
  const figures = crops.map((crop) => ({ image: drawIcon(crop), caption: escapeMarkup(crop.name) }));
  signal?.throwIfAborted();
  onProgress?.(crops.length);
  const archive: readonly ExportFile[] = [
    ...files,
    ['manifest.json', new Blob([JSON.stringify(manifest, null, 2)], { type: 'application/json' })],
    ['preview.html', writePreviewPage({ title: spec.name, imageSide: size, ...page, figures })],
  ];
  return iconWorkers.run({ task: 'zip', files: archive }, signal);
}

const findGroupId = (groups: readonly ExportGroup[], crop: IconSetCrop) =>
  groups.find((group) => group.crops.includes(crop))?.id;

interface SpriteRequest {
  readonly spec: IconSetSpec;
  readonly crops: readonly IconSetCrop[];
  readonly size: number;
  readonly scales: readonly number[];
  readonly signal: AbortSignal | undefined;
  readonly onProgress: ((done: number) => void) | undefined;
}

/** The parts that differ between PNG and SVG sprites. */
interface Sprite {
  readonly files: readonly ExportFile[];
  readonly sprite: object;
  readonly describeIcon: (crop: IconSetCrop, position: number) => object;
  readonly preview: {
    readonly styleSheet?: string;
    readonly definitions?: string;
    readonly drawIcon: (crop: IconSetCrop) => string;
  };
}

async function makeSymbols({ spec, crops, size, signal, onProgress }: SpriteRequest): Promise<Sprite> {
  const traced = await vectorizeIconSetCrops(crops, signal, onProgress);
  const sprite = await buildIconSetSymbolSprite(traced, spec.appearance === 'monochrome', signal);
  // Not hidden by `display: none`, which would disable its gradients.
  const hidden = '<svg style="position:absolute;width:0;height:0;overflow:hidden" aria-hidden="true" ';
  return {
    files: [['sprite.svg', new Blob([sprite], { type: 'image/svg+xml' })]],
    sprite: { format: 'svg', path: 'sprite.svg' },
    describeIcon: ({ fileName }) => ({ symbol: `sprite.svg#${fileName}` }),
    preview: {
      definitions: `${sprite.replace(/^<svg /, hidden)}\n`,
      drawIcon: ({ fileName }) => `<svg width="${size}" height="${size}"><use href="#${fileName}"/></svg>`,
    },
  };
}

async function makePages(request: SpriteRequest): Promise<Sprite> {
  const { spec, crops, size, scales, signal, onProgress } = request;
  const layout = layoutSpriteGrid(crops.length, size, 1, scales.at(-1));
  const { columns, rows, capacity, pages, width, height } = layout;
  const files: ExportFile[] = [];
  const variants: IconSetSpriteVariant[] = [];
  for (let page = 0; page < pages; page++) {
    const icons = crops.slice(page * capacity, (page + 1) * capacity).map(({ png }) => png);
    for (const scale of scales) {
      const path = `sprite${pages > 1 ? `-${page + 1}` : ''}${scale === 1 ? '' : `@${scale}x`}.png`;
      const grid = { columns, rows, side: size * scale, isSmooth: spec.style !== 'pixel' };
      files.push([path, await iconWorkers.run<Blob>({ task: 'sprite', icons, grid }, signal)]);
      variants.push({ scale, page, path, width: width * scale, height: height * scale });
    }
    onProgress?.(Math.min(crops.length, (page + 1) * capacity));
  }
  const css = writeStyleSheet(crops, size, layout, variants);
  return {
    files: [...files, ['sprite.css', new Blob([css], { type: 'text/css' })]],
    sprite: { format: 'png', columns, rows, pages, variants },
    describeIcon: (_, position) => ({
      frames: variants
        .filter(({ page }) => page === Math.floor(position / capacity))
        .map(({ scale, page, path }) => {
          const side = size * scale;
          const { column, row } = findCell(position, layout);
          return { scale, page, path, x: column * side, y: row * side, width: side, height: side };
        }),
    }),
    preview: {
      styleSheet: 'sprite.css',
      drawIcon: ({ fileName }) => `<span class="glimbra-sprite ${fileName}"></span>`,
    },
  };
}

function findCell(position: number, { capacity, columns }: IconSetSpriteLayout) {
  const place = position % capacity;
  return { column: place % columns, row: Math.floor(place / columns) };
}

function writeStyleSheet(
  crops: readonly IconSetCrop[],
  size: number,
  layout: IconSetSpriteLayout,
  variants: readonly IconSetSpriteVariant[],
): string {
  const { capacity, pages, width, height } = layout;
  const rules = [
    `.glimbra-sprite{display:inline-block;width:${size}px;height:${size}px;background-repeat:no-repeat;background-size:${width}px ${height}px}`,
  ];
  for (let page = 0; page < pages; page++) {
    const icons = crops.slice(page * capacity, (page + 1) * capacity);
    const files = variants.filter((variant) => variant.page === page);
    const set = files.map(({ path, scale }) => `url("${path}") ${scale}x`).join(',');
    const selector = icons.map(({ fileName }) => `.${fileName}`).join(',');
    rules.push(`${selector}{background-image:url("${files[0]?.path}");background-image:image-set(${set})}`);
    for (const [position, { fileName }] of icons.entries()) {
      const { column, row } = findCell(position, layout);
      rules.push(`.${fileName}{background-position:-${column * size}px -${row * size}px}`);
    }
  }
  return `${rules.join('\n')}\n`;
}
