// A worker of the pool. It makes images from recipes, caches them for later steps, and responds with the results.
import { BoundedCache } from '@/lib/utils/image/bounded-cache';
import { readAsDataUrl } from '@/lib/utils/image/data-url';
import { decodeImage } from '@/lib/utils/image/decode-image';
import { paintGlassImages } from '../apple-icon/glass-images';
import { paintIcon } from '../scene/paint-icon';
import { findAlphaBounds } from './alpha-bounds';
import { addMissingCanvasFilter } from './canvas-filter';
import { ImageKernels, type IndexedImage } from './kernels/kernels';
import { drawSilhouette, extendOpaqueEdges } from './opaque-edges';
import { writeOpaquePng, writePalettePng, writeRgbaPng } from './png-writer';
import { expandPalette, quantizeImage } from './quantize';
import {
  describeImage,
  type FileBytes,
  type GlassFiles,
  type ImageRecipe,
  type KeptImage,
  keepRecent,
  type PixelImage,
  QUICK_BYTES,
  type RasterOutputs,
  type RasterRequest,
  type RasterResponse,
  type SharedImage,
} from './recipes';
import { getSharpening } from './sharpening';
import type { PixelBounds } from './types';

/** The default of canvases in documents. Without it, canvases in workers would write lossless WebP files. */
const WEBP_QUALITY = 0.8;
const LOSSLESS = 1;
/** Icons up to these sizes become lossless WebP files because every pixel counts. Only photos are larger. */
const MAX_EXACT_SIDE = 192;
const MAX_EXACT_BYTES = 16_384;

/** Quantized images are kept as palette and indices because most are only written to a file. */
type MadeImage = PixelImage | IndexedImage;

addMissingCanvasFilter();
const kernels = ImageKernels.load();
let baseIcons: readonly { readonly id: number; readonly image: PixelImage; readonly bytes: number }[] = [];
let sourceBitmaps: readonly { readonly id: number; readonly image: ImageBitmap; readonly bytes: number }[] = [];
const images = new BoundedCache<MadeImage>({ maxEntries: 100, maxBytes: 33_554_432, ttlMs: 60_000 });

async function makeImage(recipe: ImageRecipe): Promise<MadeImage> {
  const cached = images.get(recipe.key);
  if (cached) return cached;
  const made = await followRecipe(recipe);
  images.set(recipe.key, made, 'palette' in made ? made.indices.length : made.data.length);
  return made;
}

async function makePixels(recipe: ImageRecipe): Promise<PixelImage> {
  const made = await makeImage(recipe);
  return 'palette' in made ? expandPalette(made) : made;
}

async function followRecipe(recipe: ImageRecipe): Promise<MadeImage> {
  switch (recipe.step) {
    case 'take':
      return getBaseIcon(recipe.baseIconId);
    case 'paint':
      return paint(recipe);
    case 'scale':
      return scaleBaseIcon(recipe);
    case 'decode':
      return decode(recipe.file, recipe.side);
    case 'place':
      return (await kernels).place(await makePixels(recipe.of), recipe.canvas, recipe.placement);
    case 'extend':
      return extendOpaqueEdges(
        (await kernels).place(await makePixels(recipe.of), recipe.canvas, recipe.placement),
        recipe.placement,
      );
    case 'cover':
      return cover(await decode(recipe.background), await makePixels(recipe.of));
    case 'blacken':
      return drawSilhouette(await makePixels(recipe.of));
    case 'quantize':
      return quantizeImage(await kernels, await makePixels(recipe.of), recipe.options);
  }
}

const outputs: {
  [Name in keyof RasterOutputs]: (recipe: ImageRecipe, keepAs?: KeptImage) => Promise<RasterOutputs[Name]>;
} = {
  nothing: async (recipe) => {
    await makeImage(recipe);
    return undefined;
  },
  size: async (recipe) => {
    const { width, height } = await makeImage(recipe);
    return { width, height };
  },
  pixels: async (recipe) => {
    const { width, height, data } = await makePixels(recipe);
    // Copied because the response transfers its buffer to the page.
    return { width, height, data: data.slice() };
  },
  shared: async (recipe, keepAs) => {
    const made = await followRecipe(recipe);
    const image = 'palette' in made ? expandPalette(made) : made;
    if (keepAs) await (recipe.step === 'paint' ? keepBaseIcon : keepSourceBitmap)(keepAs, image);
    const { width, height, data } = image;
    return { width, height, pixels: data.length > QUICK_BYTES ? new Blob([data]) : data };
  },
  glass: async (recipe) => {
    if (recipe.step !== 'paint') throw new Error('No icon to paint');
    return writeGlassFiles(recipe);
  },
  bounds: async (recipe) =>
    recipe.step === 'scale' ? measureScaled(recipe) : findAlphaBounds(await makePixels(recipe)),
  png: async (recipe) => {
    const made = await makeImage(recipe);
    return 'palette' in made ? writePalettePng(made) : writeRgbaPng(await kernels, made);
  },
  quickPng: async (recipe) => encode(await makePixels(recipe), { type: 'image/png' }),
  webp: async (recipe) => writeWebp(await makePixels(recipe)),
  opaquePng: async (recipe) => writeOpaquePng(await kernels, await makePixels(recipe)),
};

/** Measures the base icon itself because a partly covered edge pixel of a small icon would count as a whole one. */
function measureScaled({ baseIconId, size }: Extract<ImageRecipe, { step: 'scale' }>): PixelBounds | null {
  const image = getBaseIcon(baseIconId);
  const bounds = findAlphaBounds(image);
  const scale = size / image.width;
  return (
    bounds && {
      left: bounds.left * scale,
      top: bounds.top * scale,
      width: bounds.width * scale,
      height: bounds.height * scale,
    }
  );
}

type PaintRecipe = Extract<ImageRecipe, { step: 'paint' }>;

function paint({ sourceBitmapId, style, size }: PaintRecipe): PixelImage {
  return paintIcon(getSourceBitmap(sourceBitmapId), style, size).getImageData(0, 0, size, size);
}

async function writeGlassFiles({ sourceBitmapId, style, size }: PaintRecipe): Promise<GlassFiles> {
  const images = paintGlassImages(getSourceBitmap(sourceBitmapId), style, size);
  const write = async (canvas: OffscreenCanvas) => readAsDataUrl(await canvas.convertToBlob());
  return {
    'glass-source': await write(images['glass-source']),
    rim: await write(images.rim),
    'top-rim': await write(images['top-rim']),
    specular: await write(images.specular),
    undershine: await write(images.undershine),
    ambient: await write(images.ambient),
    frosted: await write(images.frosted),
    refracted: await write(images.refracted),
  };
}

async function readShared({ width, height, pixels }: SharedImage): Promise<PixelImage> {
  return { width, height, data: pixels instanceof Blob ? new Uint8ClampedArray(await pixels.arrayBuffer()) : pixels };
}

function keepBaseIcon(kept: KeptImage, image: PixelImage): void {
  baseIcons = keepRecent(baseIcons, { ...kept, image });
}

async function keepSourceBitmap(kept: KeptImage, { width, height, data }: PixelImage): Promise<void> {
  const image = await createImageBitmap(new ImageData(data, width, height));
  sourceBitmaps = keepRecent(sourceBitmaps, { ...kept, image });
}

function getSourceBitmap(id: number): ImageBitmap {
  const kept = sourceBitmaps.find((entry) => entry.id === id);
  if (!kept) throw new Error(`Source image ${id} is missing`);
  return kept.image;
}

function getBaseIcon(id: number): PixelImage {
  const kept = baseIcons.find((entry) => entry.id === id);
  if (!kept) throw new Error(`Base icon ${id} is missing`);
  return kept.image;
}

async function scaleBaseIcon({
  baseIconId,
  size,
  sharpen,
}: Extract<ImageRecipe, { step: 'scale' }>): Promise<PixelImage> {
  return (await kernels).scale(getBaseIcon(baseIconId), size, sharpen ? getSharpening(size) : undefined);
}

async function decode(file: Blob, side?: number): Promise<PixelImage> {
  const whole = await decodeImage(file);
  const scale = side ? side / Math.max(whole.width, whole.height) : 1;
  if (scale >= 1) return readPixels(whole);
  // Resized in a second step because decoding may first rotate a photo according to its metadata.
  const shrunk = await createImageBitmap(whole, {
    resizeWidth: Math.max(1, Math.round(whole.width * scale)),
    resizeHeight: Math.max(1, Math.round(whole.height * scale)),
    resizeQuality: 'high',
  });
  whole.close();
  return readPixels(shrunk);
}

function readPixels(bitmap: ImageBitmap): PixelImage {
  const { width, height } = bitmap;
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('Failed to get 2D context');
  context.drawImage(bitmap, 0, 0);
  bitmap.close();
  return context.getImageData(0, 0, width, height);
}

function cover(below: PixelImage, { data, width, height }: PixelImage): PixelImage {
  const covered = new Uint8ClampedArray(data.length);
  for (let offset = 0; offset < data.length; offset += 4) {
    const above = (data[offset + 3] ?? 0) / 255;
    const through = ((below.data[offset + 3] ?? 0) / 255) * (1 - above);
    const alpha = above + through;
    for (let channel = offset; alpha > 0 && channel < offset + 3; channel++) {
      covered[channel] = ((data[channel] ?? 0) * above + (below.data[channel] ?? 0) * through) / alpha;
    }
    covered[offset + 3] = alpha * 255;
  }
  return { width, height, data: covered };
}

/** Encodes the image with the browser's own encoders. */
async function encode({ data, width, height }: PixelImage, options: ImageEncodeOptions): Promise<FileBytes> {
  const canvas = new OffscreenCanvas(width, height);
  // Putting the pixels on a 2D canvas would wait for the page's main thread, which may be busy.
  const bitmap = await createImageBitmap(new ImageData(data, width, height));
  canvas.getContext('bitmaprenderer')?.transferFromImageBitmap(bitmap);
  const file = await canvas.convertToBlob(options);
  return { bytes: new Uint8Array(await file.arrayBuffer()), type: file.type };
}

async function writeWebp(image: PixelImage): Promise<FileBytes> {
  if (Math.max(image.width, image.height) <= MAX_EXACT_SIDE) {
    const exact = await encode(image, { type: 'image/webp', quality: LOSSLESS });
    if (exact.bytes.length <= MAX_EXACT_BYTES) return exact;
  }
  return encode(image, { type: 'image/webp', quality: WEBP_QUALITY });
}

/** Returns the buffers that can be transferred instead of copied. */
function findBuffers(result: RasterOutputs[keyof RasterOutputs]): Transferable[] {
  if (!result || result instanceof Blob) return [];
  if ('bytes' in result) return [result.bytes.buffer];
  return 'data' in result ? [result.data.buffer] : [];
}

async function handleRequest({ id, recipe, output, keepAs, baseIcon, sourceBitmap }: RasterRequest): Promise<void> {
  const respond = (message: RasterResponse, transfer: Transferable[] = []) => postMessage(message, { transfer });
  try {
    if (baseIcon) keepBaseIcon(describeImage(baseIcon), await readShared(baseIcon));
    if (sourceBitmap) await keepSourceBitmap(describeImage(sourceBitmap), await readShared(sourceBitmap));
    const result = await outputs[output](recipe, keepAs);
    respond({ id, output: result }, findBuffers(result));
  } catch (error) {
    respond({ id, error: error instanceof Error ? error.message : String(error) });
  }
}

// Requests are processed one after the other because steps share their working memory.
let last = Promise.resolve();
addEventListener('message', ({ data }: MessageEvent<RasterRequest>) => {
  last = last.then(() => handleRequest(data));
});
