// Makes icons in a page for the pack benchmark.
import { generateIconPNG } from '@/lib/generator/compositor';
import { getAllPresets } from '@/lib/generator/presets';
import { createDefaultProcessingOptions } from '@/lib/generator/processing-options';
import { renderRastersForPreset } from '@/lib/generator/raster';
import type { PackTime } from './pack-time';

/** Renders every size of every preset as a quantized PNG. */
export async function makePack(source: string): Promise<PackTime> {
  const options = createDefaultProcessingOptions();
  const start = performance.now();
  const packs = getAllPresets().map(async ({ sizes }) => {
    const icons = await renderRastersForPreset(source, sizes, options);
    return Promise.all(icons.map(({ raster }) => raster.quantized().toPng()));
  });
  const files = (await Promise.all(packs)).flat();
  const milliseconds = performance.now() - start;
  return { milliseconds, files: files.length, bytes: files.reduce((sum, file) => sum + file.size, 0) };
}

/** One icon, with nothing in the caches and no worker started. */
export async function makeIcon(source: string, size: number): Promise<number> {
  const start = performance.now();
  await generateIconPNG(source, size, createDefaultProcessingOptions());
  return performance.now() - start;
}
