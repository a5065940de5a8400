export * from './bundle-sizes';
export { getAllPresets, getPreset, getPresetNames, presets } from './catalogue';
export { presetDisplayOrder, presetDisplayOrderMap, sortPresetNames } from './display-order';
export type { BundledOutput, PlatformPreset, PresetSize } from './types';
