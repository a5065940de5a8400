export { finishIconPack } from './finish-icon-pack';
export {
  createDesktopIconPackZip,
  type IconPackZipRequest,
  type IconPackZipResult,
  zipIconPack,
} from './icon-pack-zip';
export { findPackWarnings, type PackWarnings } from './pack-warnings';
export { type PlacedIconPack, placePackFiles } from './place-pack-files';
export { renderIconPack } from './render-icon-pack';
export type { IconPackFile, IconPackRequest, PackImage, RenderedIconPack } from './types';
