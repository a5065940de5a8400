import { makeRoom } from '@/lib/utils/make-room';
import { encodeApng } from './animation/apng';
import { decodeIconGif } from './animation/icon-gif';
import { createCanvas, releaseCanvas } from './canvas';
import type { IconSetCrop } from './crops';
import { getIconSetGridSize, type IconSetSpec, iconSetIconFileName } from './icon-set-spec';
import { rasterizeIconSvg } from './rasterize-svg';
import { sanitizeIconSvg } from './sanitize-svg';
import { removeSheetBackground } from './sheet-background';

const MAX_SHEET_SIDE = 8192;
const MAX_CROP_SIDE = 1024;
const MIN_CROP_SIDE = 16;

/** The icons of one sheet, numbered from 0. */
export async function splitIconSetSheet(sheet: Blob, spec: IconSetSpec, signal?: AbortSignal): Promise<IconSetCrop[]> {
  const monochrome = spec.appearance === 'monochrome';
  const describe = (name: string, index: number) => ({
    index,
    name,
    fileName: iconSetIconFileName(name, index),
    monochrome,
  });
  const [firstName = ''] = spec.icons;
  if (spec.animation) {
    const { size, frames } = await decodeIconGif(sheet, monochrome, signal);
    const [first] = frames;
    if (!first) return [];
    const animation = { frames, preview: await encodeApng(frames, signal) };
    return [{ ...describe(firstName, 0), size, png: first.png, animation }];
  }
  if (spec.outputFormat === 'svg') {
    const svg = sanitizeIconSvg(await sheet.text());
    const png = await rasterizeIconSvg(svg, MAX_CROP_SIDE, signal);
    return [{ ...describe(firstName, 0), size: MAX_CROP_SIDE, png, svg, nativeSvg: true }];
  }
  const { size, cells } = await cutGrid(sheet, spec.icons.length, monochrome, signal);
  return spec.icons.flatMap((name, index) => {
    const png = cells[index];
    return png ? [{ ...describe(name, index), size, png }] : [];
  });
}

interface Grid {
  readonly size: number;
  readonly cells: readonly Blob[];
}

/** The icons fill a square grid row by row. */
async function cutGrid(sheet: Blob, count: number, monochrome: boolean, signal?: AbortSignal): Promise<Grid> {
  const bitmap = await createImageBitmap(sheet);
  try {
    signal?.throwIfAborted();
    const { width, height } = bitmap;
    if (Math.max(width, height) > MAX_SHEET_SIDE || Math.abs(width / height - 1) > 0.05) {
      throw new Error('The generated sheet must be square and no larger than 8192 pixels.');
    }
    const grid = getIconSetGridSize(count);
    const size = Math.min(MAX_CROP_SIDE, Math.floor(Math.min(width, height) / grid));
    if (size < MIN_CROP_SIDE) throw new Error('The generated sheet is too small.');
    const context = createCanvas(size, size, { willReadFrequently: true });
    const cells: Blob[] = [];
    for (let index = 0; index < count; index++) {
      signal?.throwIfAborted();
      const [left, right] = getCellEdges(index % grid, grid, width);
      const [top, bottom] = getCellEdges(Math.floor(index / grid), grid, height);
      context.clearRect(0, 0, size, size);
      context.drawImage(bitmap, left, top, right - left, bottom - top, 0, 0, size, size);
      const pixels = context.getImageData(0, 0, size, size);
      removeSheetBackground(pixels.data, size, size, monochrome);
      context.putImageData(pixels, 0, 0);
      cells.push(await context.canvas.convertToBlob({ type: 'image/png' }));
      await makeRoom();
    }
    releaseCanvas(context);
    signal?.throwIfAborted();
    return { size, cells };
  } finally {
    bitmap.close();
  }
}

const getCellEdges = (cell: number, grid: number, length: number) =>
  [Math.round((cell * length) / grid), Math.round(((cell + 1) * length) / grid)] as const;
