/** Fails with `message` when the page has no more canvases to give. */
export function createCanvas(
  width: number,
  height = width,
  { message = 'Canvas is unavailable', ...settings }: CanvasRenderingContext2DSettings & { message?: string } = {},
): OffscreenCanvasRenderingContext2D {
  const context = new OffscreenCanvas(width, height).getContext('2d', settings);
  if (!context) throw new Error(message);
  return context;
}

/** Gives the memory back at once, not at the next clean-up. */
export function releaseCanvas({ canvas }: OffscreenCanvasRenderingContext2D): void {
  canvas.width = 0;
  canvas.height = 0;
}

/** Draws a picture over the whole square canvas and gives it as a file. */
export async function drawScaled(
  picture: Blob,
  side: number,
  { type = 'image/png', ...settings }: { readonly type?: string; readonly message?: string } = {},
): Promise<Blob> {
  const bitmap = await createImageBitmap(picture);
  try {
    const context = createCanvas(side, side, settings);
    context.imageSmoothingQuality = 'high';
    context.drawImage(bitmap, 0, 0, side, side);
    return await context.canvas.convertToBlob({ type, quality: 1 });
  } finally {
    bitmap.close();
  }
}
