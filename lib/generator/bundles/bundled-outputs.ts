import { postProcessIcnsBundleIconForPreset } from '../finishing';
import { type BundledOutput, getPlatform } from '../presets';
import type { IconFormat } from '../processing-options';
import { convertToICNS, pickIcnsIcons } from './icns';
import { convertToICO, pickIcoIcons } from './ico';
import type { BundleBlob, BundleIcon } from './types';

export interface BundleSourceIcon extends BundleIcon {
  readonly blob: Blob;
  readonly preset: string;
  readonly format?: IconFormat;
}

export interface BundledFile {
  readonly name: string;
  readonly blob: Blob;
  /** The preset's name. */
  readonly folder: string;
}

/** Reads the PNG file of an icon for a bundle of the given format. */
type ReadPng<Icon> = (icon: Icon, format: BundledOutput['format']) => Promise<Blob>;

/**
 * Creates the ICO and ICNS files of a preset, which are placed before its icons in the reverse order of `outputs`. A
 * file that can't be made is logged and left out.
 */
export async function createBundles<Icon extends BundleIcon>(
  preset: string,
  icons: readonly Icon[],
  outputs: readonly BundledOutput[],
  readPng: ReadPng<Icon>,
): Promise<BundleBlob[]> {
  const bundles = await Promise.all(
    outputs.map((output) =>
      createBundle(preset, icons, output, readPng).catch((error: unknown) => {
        console.warn(`Failed to generate ${output.format} file:`, error);
        return null;
      }),
    ),
  );
  return bundles.filter((bundle) => bundle !== null).reverse();
}

async function createBundle<Icon extends BundleIcon>(
  preset: string,
  icons: readonly Icon[],
  { format, filename, includeSizes = [] }: BundledOutput,
  readPng: ReadPng<Icon>,
): Promise<BundleBlob | null> {
  const candidates = includeSizes.length
    ? icons.filter(({ width, height }) => width === height && includeSizes.includes(width))
    : icons;
  switch (format) {
    case 'ico': {
      const images = pickIcoIcons(candidates).map(async (icon) => ({
        blob: await readPng(icon, format),
        size: icon.width,
      }));
      const { firstIcoSize } = getPlatform(preset) ?? {};
      return images.length
        ? convertToICO(await Promise.all(images), filename.replace(/\.ico$/i, ''), firstIcoSize)
        : null;
    }
    case 'icns': {
      const images = pickIcnsIcons(candidates).map(async (icon) => ({
        blob: await readPng(icon, format),
        name: icon.name,
        size: icon.width,
      }));
      return images.length ? convertToICNS(await Promise.all(images), filename.replace(/\.icns$/i, '')) : null;
    }
    default:
      return null;
  }
}

/**
 * For icons that are already files; the application's exports call `createBundles` instead. Returns the preset's ICO
 * and ICNS files, made from `allIcons`, followed by the given icons.
 */
export async function processBundledOutputs(
  icons: readonly BundleSourceIcon[],
  allIcons: readonly BundleSourceIcon[],
  outputs: readonly BundledOutput[] | undefined,
  presetName: string,
): Promise<BundledFile[]> {
  const bundles = await createBundles(presetName, allIcons, outputs ?? [], async (icon, format) =>
    format === 'icns' ? (await postProcessIcnsBundleIconForPreset(presetName, icon)).blob : icon.blob,
  );
  return [
    ...bundles.map(({ blob, filename }) => ({ name: filename, blob, folder: presetName })),
    ...icons.map(({ name, blob, preset }) => ({ name, blob, folder: preset })),
  ];
}

/** Returns the icons, preceded by one file made from them if the format is "ico" or "icns". */
export function processOutputFormat(
  icons: readonly BundleSourceIcon[],
  format: string,
  baseName: string,
): Promise<BundledFile[]> {
  const outputs: BundledOutput[] =
    format === 'ico' || format === 'icns' ? [{ format, filename: `${baseName}.${format}` }] : [];
  return processBundledOutputs(icons, icons, outputs, baseName);
}
