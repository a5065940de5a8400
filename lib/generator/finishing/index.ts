export { applyMacOSDockOpticalInset, getMacOSDockOpticalInsetScale, insetForDock } from './dock-inset';
export {
  isDockIcon,
  isDockIconInIcns,
  postProcessGeneratedIconForPreset,
  postProcessIcnsBundleIconForPreset,
} from './dock-presets';
export { type FileContent, type ImageContent, toBlob } from './file-content';
export { getLauncherBackground, normalizeProcessingOptionsForPreset } from './opaque-background';
export { shouldForceOpaqueRgbPng } from './opaque-files';
export { finalizeExportedIconBlobForPreset } from './opaque-png';
export { allowsPalettes, getEffectiveExportOptionsForPreset, isProjectReadyPreset } from './preset-groups';
