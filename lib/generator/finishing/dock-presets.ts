import type { IconFormat } from '../processing-options';
import { applyMacOSDockOpticalInset } from './dock-inset';

const FLUTTER_MACOS_APP_ICON_BASE_PATH = 'macos/Runner/Assets.xcassets/AppIcon.appiconset';

interface SizedIcon {
  readonly name: string;
  readonly width: number;
  readonly height: number;
}

/** Whether a rendered icon is shown in the macOS dock as it is. */
export function isDockIcon(preset: string, { name, width, height }: SizedIcon): boolean {
  if (width !== height || width <= 0) return false;
  return preset === 'macos' || (preset === 'flutter' && name.startsWith(`${FLUTTER_MACOS_APP_ICON_BASE_PATH}/`));
}

/** Whether an icon shows in the dock only from inside the preset's ICNS file, and is full-bleed everywhere else. */
export function isDockIconInIcns(preset: string, { width, height }: SizedIcon): boolean {
  return width === height && width > 0 && (preset === 'electron' || preset === 'tauri');
}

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
