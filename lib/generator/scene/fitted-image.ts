export type DrawableImage = HTMLImageElement | ImageBitmap | OffscreenCanvas;

export function getImageSize(image: DrawableImage): { readonly width: number; readonly height: number } {
  if (!('naturalWidth' in image)) return image;
  return { width: image.naturalWidth, height: image.naturalHeight };
}

/** Draws the whole image as large as it fits, in the middle of a square. */
export function drawFitted(context: OffscreenCanvasRenderingContext2D, image: DrawableImage, size: number): void {
  const natural = getImageSize(image);
  const fit = size / Math.max(natural.width, natural.height);
  const [width, height] = [natural.width * fit, natural.height * fit];
  // With a lower quality, an image that is scaled down a lot would lose pixels.
  context.imageSmoothingQuality = 'medium';
  context.drawImage(image, (size - width) / 2, (size - height) / 2, width, height);
}
