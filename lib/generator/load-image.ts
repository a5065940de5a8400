// Brings an image of any kind into the form that renders take: a data URL. SVG stays SVG, so that it is drawn sharp.
import { readAsDataUrl } from '@/lib/utils/image/data-url';
import { loadPicture } from '@/lib/utils/image/load-picture';
import { rasterFromBlob } from './raster';
import { readSvgFile, SVG } from './svg-file';

export interface DisplayImage {
  readonly url: string;
  /** To be released when the image is loaded. */
  readonly objectUrl: string | null;
}

/** Turns an address of a record into one that the page engine can load. */
export type DisplayImageResolver = (url: string) => Promise<DisplayImage>;

let resolveDisplayImage: DisplayImageResolver = async (url) => ({ url, objectUrl: null });

/** Pages that show stored images hand their resolver in; without one addresses are used as they are. */
export function setDisplayImageResolver(resolver: DisplayImageResolver): void {
  resolveDisplayImage = resolver;
}

export function loadImageAsDataUrl(input: string | File): Promise<string> {
  if (typeof input !== 'string') return readFile(input);
  return input.startsWith('data:') ? Promise.resolve(input) : loadUrl(input);
}

/**
 * The image at an address as renders take it. Unlike above, photos stay in their files: to write one anew, and to read it
 * from a text, takes seconds.
 */
export async function loadRenderSource(url: string): Promise<string> {
  if (url.startsWith('data:')) return url;
  const { url: address, objectUrl } = await resolveDisplayImage(url);
  try {
    const file = isSvgAddress(url) ? null : await fetchPicture(address);
    if (file && !file.type.startsWith(SVG)) return nameFile(url, file);
  } finally {
    if (objectUrl) URL.revokeObjectURL(objectUrl);
  }
  return loadUrl(url);
}

const MAX_NAMED_FILES = 8;
let namedFiles: readonly { readonly url: string; readonly file: Blob; readonly source: string }[] = [];

/** An address that the renders' caches know again. */
function nameFile(url: string, file: Blob): string {
  const known = namedFiles.find((one) => one.url === url && one.file.size === file.size && one.file.type === file.type);
  const named = known ?? { url, file, source: URL.createObjectURL(file) };
  namedFiles = [...namedFiles.filter((one) => one !== named), named];
  for (const old of namedFiles.slice(0, -MAX_NAMED_FILES)) URL.revokeObjectURL(old.source);
  namedFiles = namedFiles.slice(-MAX_NAMED_FILES);
  return named.source;
}

async function readFile(file: File): Promise<string> {
  if (file.type !== SVG && !/\.svg$/i.test(file.name)) {
    return readAsDataUrl(file).catch(() => {
      throw new Error('Failed to read file');
    });
  }
  const drawing = await readSvgFile(file).catch(() => {
    throw new Error('Failed to read SVG file');
  });
  return readAsDataUrl(drawing);
}

const loadUrl = async (url: string): Promise<string> => readAsDataUrl(await loadImageFile(url, assertShown));

/** The image at an address as PNG or SVG. `check` gets the file of a picture: to load a large one takes the page's time. */
export async function loadImageFile(url: string, check?: (file: Blob) => Promise<void>): Promise<Blob> {
  const { url: address, objectUrl } = await resolveDisplayImage(url);
  try {
    return isSvgAddress(url) ? await loadSvg(address) : await loadPictureAsPng(address, check);
  } finally {
    if (objectUrl) URL.revokeObjectURL(objectUrl);
  }
}

function isSvgAddress(url: string): boolean {
  const path = (URL.parse(url, location.origin)?.pathname ?? url).toLowerCase();
  return path.endsWith('.svg') || path.includes('/ai-vectorized/');
}

async function loadSvg(address: string): Promise<Blob> {
  const response = await fetch(address);
  if (!response.ok) throw new Error(`Failed to fetch SVG: ${response.statusText}`);
  return readSvgFile(await response.blob());
}

/**
 * Rewrites a picture as PNG, in a worker: large ones would hold up the page. What is PNG already stays as it is, and so
 * does SVG, which only its bytes may tell, as stored images have addresses without an ending.
 */
async function loadPictureAsPng(address: string, check?: (file: Blob) => Promise<void>): Promise<Blob> {
  const file = await fetchPicture(address);
  if (!file) return redrawPicture(address);
  if (file.type.startsWith(SVG)) return readSvgFile(file);
  await check?.(file);
  if (file.type === 'image/png') return file;
  return rasterFromBlob(file)
    .then((raster) => raster.toPng())
    .catch(() => {
      // Pictures beyond the page engine's limits can be shown, but not drawn.
      throw new Error('Failed to load image');
    });
}

async function assertShown(file: Blob): Promise<void> {
  const fileUrl = URL.createObjectURL(file);
  try {
    await loadPicture(fileUrl, 'Failed to load image');
  } finally {
    URL.revokeObjectURL(fileUrl);
  }
}

/** The bytes of a picture, or nothing when only an image element may load them. */
async function fetchPicture(address: string): Promise<Blob | undefined> {
  try {
    const response = await fetch(address);
    return response.ok ? await response.blob() : undefined;
  } catch {
    return undefined;
  }
}

async function redrawPicture(address: string): Promise<Blob> {
  const image = await loadPicture(address, 'Failed to load image');
  const context = new OffscreenCanvas(image.naturalWidth, image.naturalHeight).getContext('2d');
  if (!context) throw new Error('Failed to get 2D context');
  context.drawImage(image, 0, 0);
  return context.canvas.convertToBlob().catch(() => {
    // Pictures beyond the page engine's limits can be decoded, but not drawn.
    throw new Error('Failed to load image');
  });
}
