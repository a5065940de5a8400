export function createCanvas(
  width: number,
  height: number,
  { message = 'Canvas is unavailable', ...settings }: CanvasRenderingContext2DSettings & { message?: string } = {},
): OffscreenCanvasRenderingContext2D {
  const context = new OffscreenCanvas(width, height).getContext('2d', settings);
  if (!context) throw new Error(message);
  return context;
}

/** Draws the image so that it fills a square canvas. */
export async function drawScaled(
  image: Blob | ImageBitmap,
  side: number,
  settings?: Parameters<typeof createCanvas>[2],
): Promise<OffscreenCanvasRenderingContext2D> {
  const bitmap = image instanceof Blob ? await createImageBitmap(image) : image;
  try {
    const context = createCanvas(side, side, settings);
    context.imageSmoothingQuality = 'high';
    context.drawImage(bitmap, 0, 0, side, side);
    return context;
  } finally {
    bitmap.close();
  }
}
