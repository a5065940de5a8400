// Writes Windows icon files: a directory of images, each of which is a whole PNG file.
import { createFile, readFile } from '@/lib/utils/image/file-bytes';
import type { BundleBlob, BundleIcon } from './types';

export interface IcoImage {
  readonly blob: Blob;
  /** Width and height in pixels. */
  readonly size: number;
}

const ICO_IMAGE_SIZES = new Set([16, 20, 24, 28, 30, 32, 40, 48, 60, 64, 72, 128, 256]);

const HEADER_LENGTH = 6;
const ENTRY_LENGTH = 16;

/** Picks one icon for each size that an ICO file can hold, preferably one that was made for it. */
export function pickIcoIcons<Icon extends BundleIcon>(icons: readonly Icon[]): Icon[] {
  const picked = new Map<number, Icon>();
  for (const icon of icons) {
    if (icon.width !== icon.height || !ICO_IMAGE_SIZES.has(icon.width)) continue;
    const rival = picked.get(icon.width);
    if (!rival || rank(icon.name) > rank(rival.name)) picked.set(icon.width, icon);
  }
  return [...picked.values()];
}

function rank(name: string): number {
  if (/(^|\/)icon-\d/.test(name)) return 2;
  return /(^|\/)icon_/.test(name) ? 1 : 0;
}

export function selectICOSizes(icons: readonly (BundleIcon & { readonly blob: Blob })[]): IcoImage[] {
  return pickIcoIcons(icons).map(({ blob, width }) => ({ blob, size: width }));
}

/** Writes the images from small to large, but the one of `firstSize` first. Sorts the given list in place. */
export async function convertToICO(images: IcoImage[], baseName = 'icon', firstSize?: number): Promise<BundleBlob> {
  const rankSize = ({ size }: IcoImage) => (size === firstSize ? 0 : size);
  images.sort((a, b) => rankSize(a) - rankSize(b));
  const payloads = await Promise.all(images.map(({ blob }) => readFile(blob)));

  const directory = new DataView(new ArrayBuffer(HEADER_LENGTH + ENTRY_LENGTH * images.length));
  directory.setUint16(2, 1, true);
  directory.setUint16(4, images.length, true);
  let payloadOffset = directory.byteLength;
  for (const [index, { size }] of images.entries()) {
    const entry = HEADER_LENGTH + ENTRY_LENGTH * index;
    const length = payloads[index]?.byteLength ?? 0;
    // One byte each for width and height: 0 stands for 256.
    directory.setUint8(entry, size % 256);
    directory.setUint8(entry + 1, size % 256);
    directory.setUint16(entry + 4, 1, true);
    directory.setUint16(entry + 6, 32, true);
    directory.setUint32(entry + 8, length, true);
    directory.setUint32(entry + 12, payloadOffset, true);
    payloadOffset += length;
  }
  const file = createFile([new Uint8Array(directory.buffer), ...payloads], 'image/x-icon');
  return { blob: file, filename: `${baseName}.ico` };
}
