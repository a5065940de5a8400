// Which platforms need what when their icons are exported.
import type { IconExportOptions } from '../processing-options';

/** Their icons must not let anything shine through. */
const OPAQUE_BACKGROUND_PRESETS = new Set([
  'android',
  'ios',
  'macos',
  'flutter',
  'kotlin-compose',
  'ionic',
  'expo',
  'react-native',
  'xamarin',
  'unity',
  'unreal',
]);

/** Their files replace those of a project, which only works when none is missing. */
const PROJECT_READY_PRESETS = new Set([
  'android',
  'ios',
  'macos',
  'flutter',
  'kotlin-compose',
  'ionic',
  'expo',
  'react-native',
  'tauri',
  'godot',
  'unity',
  'unreal',
]);

/** Written once, as PNG at scale 1: their file lists name every size already. */
const SINGLE_OUTPUT_PRESETS = new Set([...PROJECT_READY_PRESETS, 'chrome-extension', 'xamarin']);

/** Whether the platform's tools read PNG files with a palette. Tauri's end the build with "icon is not RGBA". */
export function allowsPalettes(preset: string): boolean {
  return preset !== 'tauri';
}

export function needsOpaqueBackground(preset: string): boolean {
  return OPAQUE_BACKGROUND_PRESETS.has(preset);
}

export function isProjectReadyPreset(preset: string): boolean {
  return PROJECT_READY_PRESETS.has(preset);
}

export function getEffectiveExportOptionsForPreset(preset: string, options: IconExportOptions): IconExportOptions {
  return SINGLE_OUTPUT_PRESETS.has(preset) ? { ...options, scales: [1], formats: ['png'] } : options;
}
