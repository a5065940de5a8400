/** Draws a picture whole and as large as fits, in the middle of a square. */
export function drawFitted(context: OffscreenCanvasRenderingContext2D, picture: HTMLImageElement, size: number): void {
  const fit = size / Math.max(picture.naturalWidth, picture.naturalHeight);
  const [width, height] = [picture.naturalWidth * fit, picture.naturalHeight * fit];
  context.drawImage(picture, (size - width) / 2, (size - height) / 2, width, height);
}
