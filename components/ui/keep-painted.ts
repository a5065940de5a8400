/** Paints a canvas now, and again when the graphics driver has lost its pixels, as it may while the computer sleeps. */
export function keepPainted(canvas: HTMLCanvasElement, paint: () => void): () => void {
  paint();
  canvas.addEventListener('contextrestored', paint);
  return () => canvas.removeEventListener('contextrestored', paint);
}
