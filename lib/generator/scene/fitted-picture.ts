export type Picture = HTMLImageElement | ImageBitmap | OffscreenCanvas;

export function measurePicture(picture: Picture): { readonly width: number; readonly height: number } {
  if (!('naturalWidth' in picture)) return picture;
  return { width: picture.naturalWidth, height: picture.naturalHeight };
}

/** Draws the whole picture as large as it fits, in the middle of a square. */
export function drawFitted(context: OffscreenCanvasRenderingContext2D, picture: Picture, size: number): void {
  const natural = measurePicture(picture);
  const fit = size / Math.max(natural.width, natural.height);
  const [width, height] = [natural.width * fit, natural.height * fit];
  // With a lower quality, a picture that is scaled down a lot would lose pixels.
  context.imageSmoothingQuality = 'medium';
  context.drawImage(picture, (size - width) / 2, (size - height) / 2, width, height);
}
