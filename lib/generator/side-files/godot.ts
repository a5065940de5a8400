/*
 * Wraps a PNG in an SVG that needs no second file, because the image is embedded as a data URL.
 * The PNG comes from the pack if possible and is otherwise rendered; it is then turned into a
 * blob, a data URL and finally the text of the SVG.
 */
import { type FileContent, toBlob } from '../finishing';
import { renderIconRaster } from '../raster';
import { getPackIcons } from './pack-icons';
import { createTextFile } from './text-file';
import type { SideFile, SideFilesRequest } from './types';

/** Godot projects refer to an `icon.svg`. The one created here embeds the icon's PNG. */
export async function createGodotSvg(request: SideFilesRequest): Promise<SideFile> {
  // Rendering starts only if the pack has no png called `icon.png` at scale 1.
  const icon = getPackIcons(request, 'png').get('icon.png')?.content ?? (await renderIcon(request));
  const dataUrl = await readAsDataUrl(await toBlob(icon));
  return createTextFile(
    'icon.svg',
    [
      '<?xml version="1.0" encoding="UTF-8"?>',
      '<svg xmlns="http://www.w3.org/2000/svg" width="512" height="512" viewBox="0 0 512 512">',
      `  <image href="${dataUrl}" width="512" height="512" />`,
      '</svg>',
    ],
    'image/svg+xml',
  );
}

async function renderIcon({ sourceImageDataUrl, processingOptions }: SideFilesRequest): Promise<FileContent> {
  const raster = await renderIconRaster(sourceImageDataUrl, { width: 512, height: 512 }, processingOptions);
  return { raster, format: 'png' };
}

function readAsDataUrl(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    // By its type, the result could also be an ArrayBuffer or null, so the check is needed to
    // narrow it to a string.
    reader.onload = () =>
      typeof reader.result === 'string'
        ? resolve(reader.result)
        : reject(new Error('Failed to convert blob to data URL'));
    reader.onerror = () => reject(new Error('Failed to read blob', { cause: reader.error }));
    reader.readAsDataURL(blob);
  });
}
