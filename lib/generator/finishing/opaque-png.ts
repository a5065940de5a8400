// For icons that are already files. The application's exports use `toBlob`, which encodes them without alpha at once.
import { rasterFromBlob } from '../raster';
import { shouldForceOpaqueRgbPng } from './preset-rules';

export async function finalizeExportedIconBlobForPreset(preset: string, path: string, blob: Blob): Promise<Blob> {
  if (!path.endsWith('.png') || !shouldForceOpaqueRgbPng(preset, path)) return blob;
  try {
    return await (await rasterFromBlob(blob)).toOpaquePng();
  } catch {
    // An image that can't be read is exported unchanged.
    return blob;
  }
}
