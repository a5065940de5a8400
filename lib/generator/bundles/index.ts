export {
  type BundledFile,
  type BundleIcon,
  type BundleSourceIcon,
  createBundles,
  processBundledOutputs,
  processOutputFormat,
} from './bundled-outputs';
export { convertToICNS, type IcnsImage, selectICNSSizes } from './icns';
export { type BundleBlob, convertToICO, type IcoImage, selectICOSizes } from './ico';
