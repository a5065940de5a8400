// Apple icon files: a list of typed elements, each a whole PNG file.
import { createFile, readFile } from '@/lib/utils/image/file-bytes';
import type { BundleBlob, BundleIcon } from './types';

export interface IcnsImage {
  readonly blob: Blob;
  readonly name: string;
  readonly size: number;
}

/** Names that say which slot an image was made for; 32 pixels can be 32 × 32 or 16 × 16 at twice the density. */
const TYPES_BY_FILE_NAME: ReadonlyMap<string, string> = new Map([
  ['icon_16x16.png', 'icp4'],
  ['icon_32x32.png', 'icp5'],
  ['icon_128x128.png', 'ic07'],
  ['icon_256x256.png', 'ic08'],
  ['icon_512x512.png', 'ic09'],
  ['icon_16x16@2x.png', 'ic11'],
  ['icon_32x32@2x.png', 'ic12'],
  ['icon_128x128@2x.png', 'ic13'],
  ['icon_256x256@2x.png', 'ic14'],
  ['icon_512x512@2x.png', 'ic10'],
]);

const TYPES_BY_SIZE: ReadonlyMap<number, string> = new Map([
  [16, 'icp4'],
  [32, 'icp5'],
  [64, 'icp6'],
  [128, 'ic07'],
  [256, 'ic08'],
  [512, 'ic09'],
  [1024, 'ic10'],
]);

const HEADER_LENGTH = 8;

function getIcnsType(name: string, size: number): string | undefined {
  return TYPES_BY_FILE_NAME.get(name.slice(name.lastIndexOf('/') + 1)) ?? TYPES_BY_SIZE.get(size);
}

function isIcnsIcon({ width, height }: BundleIcon): boolean {
  return width === height && TYPES_BY_SIZE.has(width);
}

/** The icons that an ICNS file made of all of them would hold: the first one of each type. */
export function pickIcnsIcons<Icon extends BundleIcon>(icons: readonly Icon[]): Icon[] {
  const picked = new Map<string | undefined, Icon>();
  for (const icon of icons.filter(isIcnsIcon)) {
    const type = getIcnsType(icon.name, icon.width);
    if (!picked.has(type)) picked.set(type, icon);
  }
  return [...picked.values()];
}

export function selectICNSSizes(icons: readonly (BundleIcon & { readonly blob: Blob })[]): IcnsImage[] {
  return icons.filter(isIcnsIcon).map(({ blob, name, width }) => ({ blob, name, size: width }));
}

export async function convertToICNS(images: readonly IcnsImage[], baseName = 'icon'): Promise<BundleBlob> {
  const imagesByType = new Map<string, Blob>();
  for (const { blob, name, size } of images) {
    const type = getIcnsType(name, size);
    if (!type) console.warn(`No ICNS OSType mapping for ${name} (${size}x${size})`);
    else if (!imagesByType.has(type)) imagesByType.set(type, blob);
  }
  if (imagesByType.size === 0) throw new Error('No valid icons for ICNS conversion');

  const elements = await Promise.all(
    [...imagesByType].map(async ([type, blob]) => {
      const payload = await readFile(blob);
      return [createHeader(type, payload.byteLength), payload];
    }),
  );
  const parts = elements.flat();
  const length = parts.reduce((sum, { byteLength }) => sum + byteLength, 0);
  return {
    blob: createFile([createHeader('icns', length), ...parts], 'image/x-icns'),
    filename: `${baseName}.icns`,
  };
}

/** Four letters and the length of what follows, the header included. */
function createHeader(type: string, length: number): Uint8Array<ArrayBuffer> {
  const header = new DataView(new ArrayBuffer(HEADER_LENGTH));
  for (let index = 0; index < 4; index++) header.setUint8(index, type.charCodeAt(index));
  header.setUint32(4, HEADER_LENGTH + length);
  return new Uint8Array(header.buffer);
}
