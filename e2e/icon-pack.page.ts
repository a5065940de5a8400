// Creates the icon pack that `icon-pack.test.ts` checks.
import { createDesktopIconPackZip } from '@/lib/generator/pack';
import { getAllPresets, getPresetNames } from '@/lib/generator/presets';
import { createDefaultProcessingOptions } from '@/lib/generator/processing-options';

const SOURCE = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="64" height="64"><circle cx="32" cy="32" r="32" fill="#e06"/></svg>',
)}`;

/** Resolves to the whole pack as base64, since a page can only return plain values. */
export async function packAllPresets(): Promise<string> {
  const { blob } = await createDesktopIconPackZip({
    presets: getAllPresets(),
    sourceImageDataUrl: SOURCE,
    selectedPresets: getPresetNames(),
    selectedSizes: {},
    customSizes: {},
    processingOptions: createDefaultProcessingOptions(),
    pathOptions: { reactNativeIosAppName: 'Größe' },
  });
  const reader = new FileReader();
  await new Promise((resolve) => {
    reader.onload = resolve;
    reader.readAsDataURL(blob);
  });
  return String(reader.result).replace(/^.*,/, '');
}
