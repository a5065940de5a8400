export { applyMacOSDockOpticalInset, getMacOSDockOpticalInsetScale, insetForDock } from './dock-inset';
export { postProcessGeneratedIconForPreset, postProcessIcnsBundleIconForPreset } from './dock-presets';
export { type FileContent, type ImageContent, toBlob } from './file-content';
export {
  getLauncherBackground,
  getLauncherClips,
  groupByStyle,
  normalizeProcessingOptionsForPreset,
  showsBackground,
} from './opaque-background';
export { finalizeExportedIconBlobForPreset } from './opaque-png';
export {
  allowsPalettes,
  getEffectiveExportOptionsForPreset,
  isDockIcon,
  isDockIconInIcns,
  isMaskableIcon,
  isOpaqueIcon,
  isProjectReadyPreset,
  shouldForceOpaqueRgbPng,
} from './preset-rules';
