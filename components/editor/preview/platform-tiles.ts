import type { PlatformPreset, PresetSize } from '@/lib/generator/presets';

export interface Tile {
  readonly size: PresetSize;
  /** The displayed size in CSS pixels. */
  readonly side: number;
  /** Set for small icons, whose pixels stay visible. */
  readonly isPixelated: boolean;
}

const MAX_TILES = 20;

/** One tile for each pixel size of a platform, the largest first. */
export function planTiles({ sizes }: PlatformPreset): Tile[] {
  return groupByPixels(sizes)
    .slice(0, MAX_TILES)
    .map(([size]) => {
      const pixels = Math.min(size.width, size.height);
      return { size, side: getTileSide(pixels), isPixelated: pixels <= 64 };
    });
}

interface SizeOnBackdrop extends PresetSize {
  readonly backdrop?: string;
}

/** Groups sizes of equal width, height and background, the largest first. */
export function groupByPixels<Size extends SizeOnBackdrop>(sizes: readonly Size[]): (readonly [Size, ...Size[]])[] {
  const groups = Map.groupBy(sizes, ({ width, height, backdrop }) => `${width}x${height}${backdrop}`);
  return [...groups.values()]
    .flatMap(([first, ...others]) => (first ? [[first, ...others] as const] : []))
    .sort(([first], [second]) => second.width * second.height - first.width * first.height);
}

function getTileSide(pixels: number): number {
  if (pixels <= 32) return pixels;
  return pixels <= 128 ? Math.min(pixels, 120) : Math.min(pixels / 2, 160);
}
