// Writes one image as a PNG. The first message has its size and adjustments, the others its strips from top to bottom.
import type { Size } from '@/lib/generator/raster/recipes';
import { applyBasicAdjustments, type BasicEditAdjustments, isAdjusted } from './adjustments';
import { createContext } from './context';

interface PngStart extends Size {
  readonly adjustments: BasicEditAdjustments;
}

export type PngRequest = PngStart | Uint8ClampedArray<ArrayBuffer>;
/** The file, or an error message. */
export type PngAnswer = Blob | string;

interface Page extends PngStart {
  readonly context: OffscreenCanvasRenderingContext2D;
  row: number;
}

let page: Page | undefined;

async function take(request: PngRequest): Promise<PngAnswer | undefined> {
  if ('adjustments' in request) {
    page = { ...request, context: createContext(request.width, request.height), row: 0 };
    return;
  }
  if (!page) return;
  const { width, height, adjustments, context } = page;
  if (isAdjusted(adjustments)) applyBasicAdjustments(request, adjustments);
  const strip = new ImageData(request, width);
  context.putImageData(strip, 0, page.row);
  page.row += strip.height;
  if (page.row < height) return;
  return context.canvas.convertToBlob({ type: 'image/png' }).catch(() => 'Failed to create blob');
}

self.onmessage = async ({ data }: MessageEvent<PngRequest>) => {
  const answer = await take(data).catch((error): PngAnswer => (error instanceof Error ? error.message : String(error)));
  if (answer !== undefined) self.postMessage(answer);
};
