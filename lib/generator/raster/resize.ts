// Scales square drawings down with the Magic Kernel Sharp 2013 filter.
import { Pica } from 'pica';

interface Sharpening {
  readonly upTo: number;
  readonly unsharpAmount: number;
  readonly unsharpRadius: number;
  readonly unsharpThreshold: number;
}

/** The unsharp mask for each target size in pixels; larger images need none. */
const SHARPENING: readonly Sharpening[] = [
  { upTo: 16, unsharpAmount: 80, unsharpRadius: 0.6, unsharpThreshold: 2 },
  { upTo: 32, unsharpAmount: 120, unsharpRadius: 0.8, unsharpThreshold: 1 },
  { upTo: 48, unsharpAmount: 100, unsharpRadius: 1, unsharpThreshold: 1 },
  { upTo: 64, unsharpAmount: 80, unsharpRadius: 1, unsharpThreshold: 0 },
  { upTo: 96, unsharpAmount: 60, unsharpRadius: 1, unsharpThreshold: 0 },
  { upTo: 128, unsharpAmount: 40, unsharpRadius: 1, unsharpThreshold: 0 },
];

// It runs in a worker already, so it needs none of its own.
const resizer = new Pica({ features: ['js', 'wasm'] });

export async function resizeDrawing(drawing: ImageData, size: number, sharpen: boolean): Promise<ImageData> {
  const { upTo: _, ...unsharp } = (sharpen && SHARPENING.find(({ upTo }) => size <= upTo)) || { upTo: 0 };
  const pixels = await resizer.resizeBuffer({
    src: drawing.data,
    width: drawing.width,
    height: drawing.height,
    toWidth: size,
    toHeight: size,
    filter: 'mks2013',
    ...unsharp,
  });
  return new ImageData(new Uint8ClampedArray(pixels), size, size);
}
