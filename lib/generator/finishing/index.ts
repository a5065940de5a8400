export { applyMacOSDockOpticalInset, getMacOSDockOpticalInsetScale, insetForDock } from './dock-inset';
export {
  isDockIcon,
  isDockIconInIcns,
  postProcessGeneratedIconForPreset,
  postProcessIcnsBundleIconForPreset,
} from './dock-presets';
export { type FileContent, type ImageContent, toBlob } from './file-content';
export { normalizeProcessingOptionsForPreset } from './opaque-background';
export { finalizeExportedIconBlobForPreset, shouldForceOpaqueRgbPng } from './opaque-files';
export { getEffectiveExportOptionsForPreset, isProjectReadyPreset } from './preset-groups';
