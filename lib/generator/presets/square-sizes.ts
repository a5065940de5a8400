import type { PresetSize } from './types';

export function squareSizes(pixels: readonly number[], name: (size: number) => string): PresetSize[] {
  return pixels.map((size) => ({ width: size, height: size, name: name(size) }));
}

export function squareSize(size: number, name: string): PresetSize {
  return { width: size, height: size, name };
}
