/** Creates an offscreen canvas for direct access to its pixels. */
export function createContext(width: number, height: number): OffscreenCanvasRenderingContext2D {
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('Failed to get temp canvas context');
  return context;
}
