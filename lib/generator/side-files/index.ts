export { renderMaskableIcon } from './layers';
export { createSideFiles, generatePresetExtraFiles } from './side-files';
export type { IconPackEntry, PresetExtraFile, PresetExtraFilesRequest, SideFile } from './types';
