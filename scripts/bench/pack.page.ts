// Makes icons in a page for the pack benchmark.
import { generateIconPNG } from '@/lib/generator/compositor';
import { loadRenderSource } from '@/lib/generator/load-image';
import { createDesktopIconPackZip, finishIconPack, renderIconPack } from '@/lib/generator/pack';
import { getAllPresets } from '@/lib/generator/presets';
import { createDefaultProcessingOptions, normalizeProcessingOptions } from '@/lib/generator/processing-options';
import type { PackTime, PageTime } from './pack-time';
import { watchPage } from './watch.page';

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

/** Makes one icon. In a new page, caches are empty and no worker has started. */
export async function makeIcon(source: string, size: number): Promise<number> {
  const start = performance.now();
  await generateIconPNG(source, size, createDefaultProcessingOptions());
  return performance.now() - start;
}

/** Milliseconds from a photo's URL to its first icon. */
export async function makeIconOfPhoto(photo: string): Promise<number> {
  const url = URL.createObjectURL(await (await fetch(photo)).blob());
  const start = performance.now();
  await generateIconPNG(await loadRenderSource(url), 180, createDefaultProcessingOptions());
  return performance.now() - start;
}

/** The part of an export that runs in the page before any file is written, in a style with glass at triple size. */
export async function exportGlass(source: string): Promise<PageTime> {
  return watchPage(async () => {
    const rendered = await renderIconPack({
      presets: getAllPresets(),
      sourceImageDataUrl: source,
      selectedPresets: ['web', 'pwa', 'electron'],
      selectedSizes: {},
      customSizes: {},
      processingOptions: normalizeProcessingOptions({
        iconScale: 80,
        liquidGlass: { enabled: true },
        shadow: { enabled: true },
        backgroundLayers: [{ type: 'linear-gradient', shape: 'squircle' }],
        exportOptions: { scales: [3] },
      }),
    });
    await finishIconPack(rendered);
  });
}
