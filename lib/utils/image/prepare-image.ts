/** Prepares image files for the image elements and canvases of pages, which must get SVGs only as pixels. */
import { drawInFrame, isSvg } from './draw-in-frame';
import { identifyImage } from './image-format';

/** Enough for any place in a window except the live preview. */
const SHOWN_SIDE = 1024;

/** Renders an SVG so that its longer side has `side` pixels. Returns any other file as it is. */
export async function toRasterImage(file: Blob, side = SHOWN_SIDE): Promise<Blob> {
  const image = await identifyImage(file);
  if (!isSvg(image)) return image;
  const { images } = await drawInFrame(image, [side]);
  return images[0] ?? image;
}

/** Returns an image element that is ready to be drawn. The caller has to revoke its URL. Rejects with `message`. */
export async function loadImageElement(file: Blob, message: string): Promise<HTMLImageElement> {
  const raster = await toRasterImage(file).catch((cause) => {
    throw new Error(message, { cause });
  });
  const image = new Image();
  image.src = URL.createObjectURL(raster);
  return new Promise((resolve, reject) => {
    image.onload = () => resolve(image);
    image.onerror = () => {
      URL.revokeObjectURL(image.src);
      reject(new Error(message));
    };
  });
}

export async function getImageSize(file: Blob, message: string): Promise<{ width: number; height: number }> {
  const image = await identifyImage(file);
  if (isSvg(image)) {
    const { width, height } = await drawInFrame(image, []);
    return { width, height };
  }
  const { src, naturalWidth: width, naturalHeight: height } = await loadImageElement(image, message);
  URL.revokeObjectURL(src);
  return { width, height };
}
