// Validates an agent's choices for an icon pack before anything is drawn.
import type { DesktopEditorSnapshot } from '@/desktop/shared/editor-records';
import { getEffectiveExportOptionsForPreset, isProjectReadyPreset } from '@/lib/generator/finishing/preset-rules';
import type { PlatformPreset } from '@/lib/generator/presets/types';
import type { ToolArguments } from '../results';
import { type ToolContext, ToolFailure } from './context';

/** Throws for missing or unknown presets because an empty pack would look like a success. */
export function readPresets(args: ToolArguments, snapshot: DesktopEditorSnapshot, { presets }: ToolContext) {
  const available = presets.map(({ name }) => name);
  const given = Array.isArray(args.selectedPresets)
    ? args.selectedPresets.filter((name) => typeof name === 'string')
    : null;
  const chosen = given ?? snapshot.selectedPresets;
  if (chosen.length === 0) {
    throw new ToolFailure('no_presets', 'Select at least one platform preset before exporting.', {
      availablePresets: available,
    });
  }
  const unknown = chosen.filter((name) => !available.includes(name));
  if (unknown.length > 0) {
    throw new ToolFailure('unknown_presets', 'Some selected presets are not available.', {
      unknownPresets: unknown,
      availablePresets: available,
    });
  }
  return chosen;
}

/** Throws when the chosen sizes, scales and formats leave no icon in the pack. */
export function assertHasIcons(
  chosen: readonly string[],
  { selectedSizes, customSizes, processingOptions }: DesktopEditorSnapshot,
  { presets }: ToolContext,
): void {
  const chosenPresets = presets.filter(({ name }) => chosen.includes(name));
  const hasIcon = ({ name, sizes, bundledOutputs }: PlatformPreset) => {
    const { scales, formats } = getEffectiveExportOptionsForPreset(name, processingOptions.exportOptions);
    if (scales.length === 0 || formats.length === 0) return false;
    const selected = Object.hasOwn(selectedSizes, name) ? selectedSizes[name] : undefined;
    if (!selected?.length || isProjectReadyPreset(name)) return true; // all of its sizes
    if (bundledOutputs?.length && formats.includes('png') && scales.includes(1)) return true;
    const custom = Object.hasOwn(customSizes, name) ? (customSizes[name] ?? []) : [];
    return [...sizes, ...custom].some((size) => selected.includes(size.name));
  };
  if (chosenPresets.some(hasIcon)) return;
  throw new ToolFailure('no_icons', 'No icons match the selected sizes, scales and formats.', {
    availableSizes: Object.fromEntries(chosenPresets.map(({ name, sizes }) => [name, sizes.map((size) => size.name)])),
  });
}

export function readAppName(args: ToolArguments, chosen: readonly string[]): string | undefined {
  const name = typeof args.reactNativeIosAppName === 'string' ? args.reactNativeIosAppName.trim() : '';
  if (/[\\/]/.test(name)) {
    throw new ToolFailure('invalid_react_native_ios_app_name', 'reactNativeIosAppName cannot contain path separators.');
  }
  if (!name && chosen.includes('react-native')) {
    throw new ToolFailure(
      'react_native_ios_app_name_required',
      'Provide reactNativeIosAppName to export React Native iOS app icon paths.',
      { presets: ['react-native'] },
    );
  }
  return name || undefined;
}
