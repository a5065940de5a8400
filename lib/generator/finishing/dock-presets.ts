// For icons that are already files. The application's exports call `insetForDock` with pixels instead.
import type { IconFormat } from '../processing-options';
import { applyMacOSDockOpticalInset } from './dock-inset';
import { isDockIcon, isDockIconInIcns, type SizedIcon } from './preset-rules';

export async function postProcessGeneratedIconForPreset(
  preset: string,
  icon: SizedIcon & { readonly blob: Blob; readonly format: IconFormat },
): Promise<Blob> {
  return isDockIcon(preset, icon) ? applyMacOSDockOpticalInset(icon.blob, icon.width, icon.format) : icon.blob;
}

export async function postProcessIcnsBundleIconForPreset<
  Icon extends SizedIcon & { readonly blob: Blob; readonly format?: IconFormat },
>(preset: string, icon: Icon): Promise<Icon> {
  if (!isDockIconInIcns(preset, icon)) return icon;
  return { ...icon, blob: await applyMacOSDockOpticalInset(icon.blob, icon.width, icon.format ?? 'png') };
}
