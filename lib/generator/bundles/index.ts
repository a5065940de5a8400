export {
  type BundledFile,
  type BundleSourceIcon,
  createBundles,
  processBundledOutputs,
  processOutputFormat,
} from './bundled-outputs';
export { convertToICNS, type IcnsImage, selectICNSSizes } from './icns';
export { convertToICO, type IcoImage, selectICOSizes } from './ico';
export type { BundleBlob, BundleIcon } from './types';
