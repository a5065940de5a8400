export { DeleteMaterialsDialog, type DeleteMaterialsDialogProps } from './DeleteMaterialsDialog';
export type { MaterialsLibraryProps } from './library/MaterialsLibrary';
export { MaterialImage, type MaterialImageProps } from './MaterialImage';
export { HistoryDialog, MaterialsLibrary, UnifiedMaterialPanel } from './on-demand';
export { RefusedImagesNotice } from './RefusedImagesNotice';
export { RenameMaterialDialog, type RenameMaterialDialogProps } from './RenameMaterialDialog';
export type { UnifiedMaterialPanelProps } from './recent/UnifiedMaterialPanel';
export { toThumbnailAddress } from './thumbnail-address';
export { useDesktopDisplayImage } from './use-desktop-display-image';
