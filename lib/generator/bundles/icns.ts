// Writes Apple icon files: lists of typed elements. Most are whole PNG files, the smallest run-length encoded pixels.
import { createFile, readFile } from '@/lib/utils/image/file-bytes';
import { rasterFromBlob } from '../raster';
import type { BundleBlob, BundleIcon } from './types';

export interface IcnsImage {
  readonly blob: Blob;
  readonly name: string;
  readonly size: number;
}

/** File names that determine an image's slot: 32 pixels can be 32 × 32, or 16 × 16 at twice the density. */
const TYPES_BY_FILE_NAME: ReadonlyMap<string, string> = new Map([
  ['icon_16x16.png', 'is32'],
  ['icon_32x32.png', 'il32'],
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
  [16, 'is32'],
  [32, 'il32'],
  [64, 'ic12'],
  [128, 'ic07'],
  [256, 'ic08'],
  [512, 'ic09'],
  [1024, 'ic10'],
]);

/**
 * Types for plain colours → the types of their masks. PNG files of these sizes also have types, but inside an
 * application, macOS reads their bytes as pixels and shows noise.
 */
const MASKS: ReadonlyMap<string, string> = new Map([
  ['is32', 's8mk'],
  ['il32', 'l8mk'],
]);

const HEADER_LENGTH = 8;

function getIcnsType(name: string, size: number): string | undefined {
  return TYPES_BY_FILE_NAME.get(name.slice(name.lastIndexOf('/') + 1)) ?? TYPES_BY_SIZE.get(size);
}

function isIcnsIcon({ width, height }: BundleIcon): boolean {
  return width === height && TYPES_BY_SIZE.has(width);
}

/** Picks the icons that an ICNS file would contain: the first one of each type. */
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

  const elements = await Promise.all([...imagesByType].map(([type, blob]) => createElements(type, blob)));
  const parts = elements.flat(2);
  const length = parts.reduce((sum, { byteLength }) => sum + byteLength, 0);
  return {
    blob: createFile([createHeader('icns', length), ...parts], 'image/x-icns'),
    filename: `${baseName}.icns`,
  };
}

async function createElements(type: string, blob: Blob): Promise<Uint8Array<ArrayBuffer>[][]> {
  const mask = MASKS.get(type);
  if (mask === undefined) return [createElement(type, await readFile(blob))];
  const { data } = await (await rasterFromBlob(blob)).pixels();
  const getChannel = (channel: number) => data.filter((_, index) => index % 4 === channel);
  // Without the zero at the end, Macs with Apple's own processors drop the last run.
  const colors = [...[0, 1, 2].flatMap((channel) => packBytes(getChannel(channel))), 0];
  return [createElement(type, Uint8Array.from(colors)), createElement(mask, Uint8Array.from(getChannel(3)))];
}

/** Matches three or more equal bytes, or a sequence of bytes without such a run. */
const RUNS = /(.)\1{2,129}|(?:(.)(?!\2\2)){1,128}/gs;

/** Run-length encoding: a run becomes its length and the byte, other bytes follow their count. */
function packBytes(bytes: Uint8ClampedArray): number[] {
  const runs = String.fromCharCode(...bytes).matchAll(RUNS);
  return Array.from(runs, ([run, repeated]) =>
    repeated === undefined
      ? [run.length - 1, ...Array.from(run, (byte) => byte.charCodeAt(0))]
      : [run.length + 125, repeated.charCodeAt(0)],
  ).flat();
}

const createElement = (type: string, payload: Uint8Array<ArrayBuffer>) => [
  createHeader(type, payload.byteLength),
  payload,
];

/** The four letters of the type and the length of the element, including this header. */
function createHeader(type: string, length: number): Uint8Array<ArrayBuffer> {
  const header = new DataView(new ArrayBuffer(HEADER_LENGTH));
  for (let index = 0; index < 4; index++) header.setUint8(index, type.charCodeAt(index));
  header.setUint32(4, HEADER_LENGTH + length);
  return new Uint8Array(header.buffer);
}
