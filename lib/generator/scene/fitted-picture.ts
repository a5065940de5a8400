export type Picture = HTMLImageElement | ImageBitmap | OffscreenCanvas;

export function measurePicture(picture: Picture): { readonly width: number; readonly height: number } {
  if (!('naturalWidth' in picture)) return picture;
  return { width: picture.naturalWidth, height: picture.naturalHeight };
}

/** Draws a picture whole and as large as fits, in the middle of a square. */
export function drawFitted(context: OffscreenCanvasRenderingContext2D, picture: Picture, size: number): void {
  const natural = measurePicture(picture);
  const fit = size / Math.max(natural.width, natural.height);
  const [width, height] = [natural.width * fit, natural.height * fit];
  // Anything less would leave out pixels of a picture that is drawn much smaller.
  context.imageSmoothingQuality = 'medium';
  context.drawImage(picture, (size - width) / 2, (size - height) / 2, width, height);
}
