import type { PresetSize } from '../../presets';
import type { IconRaster, RenderedRaster } from '../types';

/** Replaces a raster in tests that can't draw. It has the given file and pixels, and further steps change nothing. */
export function createRasterStub(
  file: Blob,
  readPixels: () => Promise<Uint8ClampedArray<ArrayBuffer>> = async () => new Uint8ClampedArray(4),
): IconRaster {
  const write = async () => file;
  const raster: IconRaster = {
    width: 1,
    height: 1,
    ready: async () => undefined,
    pixels: async () => ({ data: await readPixels(), width: 1, height: 1, colorSpace: 'srgb' }),
    alphaBounds: async () => null,
    toPng: write,
    toQuickPng: write,
    toFile: write,
    toOpaquePng: write,
    quantized: () => raster,
    shrunk: () => raster,
    centred: () => raster,
    extended: () => raster,
    over: () => raster,
    silhouette: () => raster,
  };
  return raster;
}

/** For `vi.mock`: the functions of the raster module that render whole packs. */
export function stubRendering(file: Blob) {
  const raster = createRasterStub(file);
  return {
    rasterFromBlob: async () => raster,
    renderIconRaster: async () => raster,
    renderRastersForPreset: async (_source: string, sizes: readonly PresetSize[]): Promise<RenderedRaster[]> =>
      sizes.map((size) => ({ ...size, scale: 1, format: size.preferredFormat ?? 'png', raster })),
  };
}
