import { createBundles } from '../bundles';
import {
  allowsPalettes,
  type FileContent,
  getEffectiveExportOptionsForPreset,
  insetForDock,
  isDockIconInIcns,
  isProjectReadyPreset,
  shouldForceOpaqueRgbPng,
  toBlob,
} from '../finishing';
import { applyExportPathOptions, removeImageExtension } from '../preset-support/export-metadata';
import type { PlatformPreset } from '../presets';
import type { IconFormat } from '../processing-options';
import { createSideFiles } from '../side-files';
import { getSelectedPresets } from './render-icon-pack';
import type { IconPackFile, IconPackRequest, PackImage, RenderedIconPack } from './types';

/**
 * Creates all files of the pack in parallel. Returns them in the order in which they are written: for each preset its
 * bundles and icons, then the files that accompany them.
 */
export async function finishIconPack({ request, images }: RenderedIconPack): Promise<IconPackFile[]> {
  const files = await Promise.all(
    getSelectedPresets(request).flatMap((preset) => {
      const presetImages = images.filter((image) => image.preset === preset.name);
      return [
        ...getPasses(request, preset, presetImages).map((pass) => createIconFiles(request, preset, pass)),
        createPresetSideFiles(request, preset, presetImages),
      ];
    }),
  );
  return files.flat();
}

/** The images of one scale and format. */
interface Pass extends Pick<PackImage, 'scale' | 'format'> {
  readonly images: readonly PackImage[];
  /** Folders that keep the passes apart. */
  readonly folders: readonly string[];
}

function getPasses({ processingOptions }: IconPackRequest, preset: PlatformPreset, images: readonly PackImage[]) {
  const { scales, formats } = getEffectiveExportOptionsForPreset(preset.name, processingOptions.exportOptions);
  // A size can require a format that wasn't chosen for the export.
  const renderedFormats = [...new Set(images.map(({ format }) => format))];
  return scales.flatMap((scale) =>
    renderedFormats.map((format): Pass => {
      const folders = [...(scales.length > 1 ? [`${scale}x`] : []), ...(formats.length > 1 ? [format] : [])];
      return {
        scale,
        format,
        folders,
        images: images.filter((image) => image.scale === scale && image.format === format),
      };
    }),
  );
}

async function createIconFiles(
  request: IconPackRequest,
  preset: PlatformPreset,
  { images, scale, format, folders }: Pass,
): Promise<IconPackFile[]> {
  const place = (path: string, blob: Blob): IconPackFile => ({
    preset: preset.name,
    path: getPackPath(request, preset.name, path, folders),
    blob,
    isSideFile: false,
  });
  const bundles = createBundles(
    preset.name,
    images,
    format === 'png' && scale === 1 ? (preset.bundledOutputs ?? []) : [],
    async (image, bundleFormat) => {
      const inset = bundleFormat === 'icns' && isDockIconInIcns(preset.name, image);
      return (inset ? await insetForDock(image.raster) : image.raster).toPng();
    },
  );
  const icons = images
    .filter((image) => isWritten(request, preset, image))
    .map(async (image) => {
      const path = applyExportPathOptions(replaceExtension(image.name, format), request.pathOptions);
      return place(path, await encode(request, preset.name, path, image));
    });
  const [bundleFiles, iconFiles] = await Promise.all([bundles, Promise.all(icons)]);
  return [
    ...bundleFiles.map(({ filename, blob }) => place(applyExportPathOptions(filename, request.pathOptions), blob)),
    ...iconFiles,
  ];
}

async function createPresetSideFiles(
  request: IconPackRequest,
  preset: PlatformPreset,
  images: readonly PackImage[],
): Promise<IconPackFile[]> {
  if (!images.some(({ scale }) => scale === 1)) return [];
  const files = await createSideFiles({
    presetName: preset.name,
    icons: images.map((image) => ({ ...image, content: image })),
    sourceImageDataUrl: request.sourceImageDataUrl,
    processingOptions: request.processingOptions,
  });
  return Promise.all(
    files.map(async ({ name, content }) => {
      const path = applyExportPathOptions(name, request.pathOptions);
      return {
        preset: preset.name,
        path: getPackPath(request, preset.name, path),
        blob: await encode(request, preset.name, path, content),
        isSideFile: true,
      };
    }),
  );
}

export function isWritten({ selectedSizes }: IconPackRequest, preset: PlatformPreset, image: PackImage): boolean {
  if (image.bundleOnly) return false;
  const selection = selectedSizes[preset.name];
  if (!selection?.size || selection.has(image.name)) return true;
  return isProjectReadyPreset(preset.name) && preset.sizes.some(({ name }) => name === image.name);
}

function encode({ processingOptions }: IconPackRequest, preset: string, path: string, content: FileContent) {
  const isPng = path.endsWith('.png');
  return toBlob(content, {
    quantize: isPng && processingOptions.exportOptions.pngQuantize && allowsPalettes(preset),
    opaque: isPng && shouldForceOpaqueRgbPng(preset, path),
  });
}

function replaceExtension(name: string, format: IconFormat): string {
  const bundleExtension = /\.(ico|icns)$/.exec(name)?.[1];
  const extension = format === 'png' && bundleExtension ? bundleExtension : format;
  return `${removeImageExtension(name)}.${extension}`;
}

/**
 * With several presets, bare file names go into a folder for their preset, or they could collide. Paths with folders
 * are made for a project.
 */
export function getPackPath(
  { selectedPresets }: IconPackRequest,
  preset: string,
  path: string,
  folders: readonly string[] = [],
): string {
  const presetFolder = selectedPresets.length > 1 && !/[/\\]/.test(path) ? [preset] : [];
  return [...presetFolder, ...folders, path].join('/');
}
