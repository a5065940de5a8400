// Paints images for tests that run in a page, and reads the pixels of results.

/** A data URL of an image that `draw` paints. */
export function paintImage(width: number, height: number, draw: (context: CanvasRenderingContext2D) => void): string {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d');
  if (context) draw(context);
  return canvas.toDataURL();
}

export function paintArea(color: string, width = 64, height = width): string {
  return paintImage(width, height, (context) => {
    context.fillStyle = color;
    context.fillRect(0, 0, width, height);
  });
}

export interface Pixels {
  readonly width: number;
  readonly height: number;
  /** Red, green, blue and alpha of a pixel. */
  at(x: number, y: number): number[];
}

export async function readPixels(image: ImageBitmapSource): Promise<Pixels> {
  const bitmap = await createImageBitmap(image);
  const { width, height } = bitmap;
  const context = new OffscreenCanvas(width, height).getContext('2d');
  context?.drawImage(bitmap, 0, 0);
  const data = context?.getImageData(0, 0, width, height).data ?? [];
  return { width, height, at: (x, y) => [...data.slice((y * width + x) * 4, (y * width + x + 1) * 4)] };
}
