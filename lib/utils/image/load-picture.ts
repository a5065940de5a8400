/** The one door to image elements and canvases of pages. Drawings pass it as pixels only. */
import { drawApart, isDrawing } from './drawing-frame';
import { identifyImage } from './image-format';

/** Enough for any place in a window but the live preview. */
const SHOWN_SIDE = 1024;

/** A picture of a drawing, whose longer side has `side` pixels; any other file as it is. */
export async function toPicture(file: Blob, side = SHOWN_SIDE): Promise<Blob> {
  const image = await identifyImage(file);
  if (!isDrawing(image)) return image;
  const { pictures } = await drawApart(image, [side]);
  return pictures[0] ?? image;
}

/** An image element with its picture loaded, ready to be drawn. Whoever gets it revokes its address. Fails with `message`. */
export async function loadPicture(file: Blob, message: string): Promise<HTMLImageElement> {
  const picture = await toPicture(file).catch((cause) => {
    throw new Error(message, { cause });
  });
  const image = new Image();
  image.src = URL.createObjectURL(picture);
  return new Promise((resolve, reject) => {
    image.onload = () => resolve(image);
    image.onerror = () => {
      URL.revokeObjectURL(image.src);
      reject(new Error(message));
    };
  });
}

/** The size of the picture itself. */
export async function measurePicture(file: Blob, message: string): Promise<{ width: number; height: number }> {
  const image = await identifyImage(file);
  if (isDrawing(image)) {
    const { width, height } = await drawApart(image, []);
    return { width, height };
  }
  const { src, naturalWidth: width, naturalHeight: height } = await loadPicture(image, message);
  URL.revokeObjectURL(src);
  return { width, height };
}
