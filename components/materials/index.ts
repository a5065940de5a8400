export { MaterialImage, type MaterialImageProps } from './MaterialImage';
export { useDesktopDisplayImage } from './use-desktop-display-image';
