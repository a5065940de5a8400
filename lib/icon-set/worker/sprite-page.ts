import { createCanvas } from './canvas';

export interface SpriteGrid {
  readonly columns: number;
  readonly rows: number;
  /** The side of an icon in pixels. */
  readonly side: number;
  readonly isSmooth: boolean;
}

export async function drawSpritePage(
  icons: readonly Blob[],
  { columns, rows, side, isSmooth }: SpriteGrid,
): Promise<Blob> {
  const context = createCanvas(columns * side, rows * side);
  context.imageSmoothingEnabled = isSmooth;
  context.imageSmoothingQuality = 'high';
  for (const [index, icon] of icons.entries()) {
    const bitmap = await createImageBitmap(icon);
    context.drawImage(bitmap, (index % columns) * side, Math.floor(index / columns) * side, side, side);
    bitmap.close();
  }
  return context.canvas.convertToBlob({ type: 'image/png' });
}
