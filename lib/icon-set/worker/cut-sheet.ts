import { describeIcon, type IconSetCrop } from '../crops';
import { getIconSetGridSize, type IconSetSpec } from '../icon-set-spec';
import { removeSheetBackground } from '../sheet-background';
import { encodeApng } from './apng';
import { createCanvas } from './canvas';
import { decodeIconGif } from './icon-gif';

const MAX_SHEET_SIDE = 8192;
const MAX_CROP_SIDE = 1024;
const MIN_CROP_SIDE = 16;

/** Cuts a raster sheet into its icons, numbered from 0. */
export async function cutSheet(sheet: Blob, spec: IconSetSpec): Promise<IconSetCrop[]> {
  const monochrome = spec.appearance === 'monochrome';
  if (spec.animation) {
    const { size, frames } = await decodeIconGif(sheet, monochrome);
    const [first] = frames;
    if (!first) return [];
    const animation = { frames, preview: await encodeApng(frames) };
    return [{ ...describeIcon(spec, 0), size, png: first.png, animation }];
  }
  const { size, cells } = await cutGrid(sheet, spec.icons.length, monochrome);
  return cells.map((png, index) => ({ ...describeIcon(spec, index), size, png }));
}

interface Grid {
  readonly size: number;
  readonly cells: readonly Blob[];
}

/** The icons fill a square grid row by row. */
async function cutGrid(sheet: Blob, count: number, monochrome: boolean): Promise<Grid> {
  const bitmap = await createImageBitmap(sheet);
  try {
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
      const [left, right] = getCellEdges(index % grid, grid, width);
      const [top, bottom] = getCellEdges(Math.floor(index / grid), grid, height);
      context.clearRect(0, 0, size, size);
      context.drawImage(bitmap, left, top, right - left, bottom - top, 0, 0, size, size);
      const pixels = context.getImageData(0, 0, size, size);
      removeSheetBackground(pixels.data, size, size, monochrome);
      context.putImageData(pixels, 0, 0);
      cells.push(await context.canvas.convertToBlob({ type: 'image/png' }));
    }
    return { size, cells };
  } finally {
    bitmap.close();
  }
}

const getCellEdges = (cell: number, grid: number, length: number) =>
  [Math.round((cell * length) / grid), Math.round(((cell + 1) * length) / grid)] as const;
