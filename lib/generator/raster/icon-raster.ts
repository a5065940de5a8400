// The images that the pipeline hands out. Each step is a task for the workers, and each result is kept.
import { findAlphaBounds } from './alpha-bounds';
import type { Place, Size } from './tasks';
import type { IconRaster, QuantizeOptions } from './types';
import { RasterWorkerPool } from './worker-pool';

export const pool = new RasterWorkerPool();

/** Which raster made a file. Held weakly: a file in a cache must not keep its pixels. */
const makers = new WeakMap<Blob, WeakRef<IconRaster>>();

/** A raster of pixels that `load` gives when they are first needed; `loadPng` stands in for encoding them. */
export function createRaster(
  { width, height }: Size,
  load: () => Promise<ImageData>,
  loadPng?: () => Promise<Blob>,
): IconRaster {
  const pixels = once(load);
  const makeFile = (make: () => Promise<Blob>) =>
    once(async () => {
      const file = await make();
      makers.set(file, new WeakRef(raster));
      return file;
    });
  const encode = (type: 'image/png' | 'image/webp') => async () => pool.run('encode', { image: await pixels(), type });
  const derived = new Map<string, IconRaster>();
  const derive = (key: string, create: () => IconRaster) => {
    const known = derived.get(key) ?? create();
    derived.set(key, known);
    return known;
  };
  const raster: IconRaster = {
    width,
    height,
    pixels,
    alphaBounds: once(async () => findAlphaBounds(await pixels())),
    toPng: makeFile(loadPng ?? encode('image/png')),
    toWebp: makeFile(encode('image/webp')),
    // Not remembered as this raster's file: its pixels are others.
    toOpaquePng: once(async () => pool.run('flatten', { image: await pixels() })),
    quantized: (options = {}) => derive(`quantized:${JSON.stringify(options)}`, () => quantizeRaster(raster, options)),
    shrunk: (scale) =>
      derive(`shrunk:${scale}`, () => {
        const size = { width: width * scale, height: height * scale };
        return placeRaster(raster, raster, { x: (width - size.width) / 2, y: (height - size.height) / 2, ...size });
      }),
    silhouette: () => derive('silhouette', () => createRaster(raster, async () => blacken(await pixels()))),
  };
  return raster;
}

/** The whole raster drawn at a place on a transparent canvas. */
export function placeRaster(raster: IconRaster, { width, height }: Size, at: Place): IconRaster {
  const canvas = { width, height };
  return createRaster(canvas, async () => pool.run('place', { image: await raster.pixels(), canvas, at }));
}

/** The raster behind a file; only files that no living raster made are decoded. */
export async function rasterFromBlob(file: Blob): Promise<IconRaster> {
  const maker = makers.get(file)?.deref();
  if (maker) return maker;
  const image = await pool.run('decode', { file });
  return createRaster(image, async () => image, file.type === 'image/png' ? async () => file : undefined);
}

function quantizeRaster(raster: IconRaster, options: QuantizeOptions): IconRaster {
  const reduce = once(async () => {
    const image = await raster.pixels();
    try {
      if (image.width < 4 || image.height < 4) throw new Error('Image too small for quantization');
      return await pool.run('quantize', { image, options });
    } catch (error) {
      console.error('PNG quantization failed:', error);
      return undefined;
    }
  });
  return createRaster(
    raster,
    async () => (await reduce())?.image ?? raster.pixels(),
    async () => (await reduce())?.file ?? raster.toPng(),
  );
}

function blacken({ data, width, height }: ImageData): ImageData {
  const black = new Uint8ClampedArray(data.length);
  for (let alpha = 3; alpha < data.length; alpha += 4) black[alpha] = data[alpha] ?? 0;
  return new ImageData(black, width, height);
}

/** Shares one run of a task among all who ask. A failure is forgotten, so that the next one tries again. */
function once<Result>(run: () => Promise<Result>): () => Promise<Result> {
  let pending: Promise<Result> | undefined;
  return () => {
    pending ??= run().catch((error) => {
      pending = undefined;
      throw error;
    });
    return pending;
  };
}
