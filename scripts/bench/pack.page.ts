// Makes icons in a page for the pack benchmark.
import { generateIconPNG } from '@/lib/generator/compositor';
import { createDesktopIconPackZip } from '@/lib/generator/pack';
import { getAllPresets } from '@/lib/generator/presets';
import { createDefaultProcessingOptions } from '@/lib/generator/processing-options';
import type { PackTime } from './pack-time';

/** The icon pack of all presets: their images, bundles and side files in one archive. */
export async function makePack(source: string): Promise<PackTime> {
  const presets = getAllPresets();
  const start = performance.now();
  const { blob } = await createDesktopIconPackZip({
    presets,
    sourceImageDataUrl: source,
    selectedPresets: presets.map(({ name }) => name),
    selectedSizes: {},
    customSizes: {},
    processingOptions: createDefaultProcessingOptions(),
  });
  return { milliseconds: performance.now() - start, bytes: blob.size };
}

/** One icon, with nothing in the caches and no worker started. */
export async function makeIcon(source: string, size: number): Promise<number> {
  const start = performance.now();
  await generateIconPNG(source, size, createDefaultProcessingOptions());
  return performance.now() - start;
}
