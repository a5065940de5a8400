/** A canvas beside the page, for pixels that are read or written by hand. */
export function createContext(width: number, height: number): OffscreenCanvasRenderingContext2D {
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('Failed to get temp canvas context');
  return context;
}
