export { MaterialImage, type MaterialImageProps } from './MaterialImage';
export type { MaterialDialogOpeners } from './material-dialogs';
export { UnifiedMaterialPanel, type UnifiedMaterialPanelProps } from './recent/UnifiedMaterialPanel';
export { useDesktopDisplayImage } from './use-desktop-display-image';
