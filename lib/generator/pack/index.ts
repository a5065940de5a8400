export { finishIconPack } from './finish-icon-pack';
export {
  createDesktopIconPackZip,
  type IconPackZipRequest,
  type IconPackZipResult,
  zipIconPack,
} from './icon-pack-zip';
export { findPackDoubts, type PackDoubts } from './pack-doubts';
export { type PlacedIconPack, placePackFiles } from './place-pack-files';
export { renderIconPack } from './render-icon-pack';
export type { IconPackFile, IconPackRequest, PackImage, RenderedIconPack } from './types';
