// Writes one image as a PNG. The first message has its size and adjustments, the others its strips from top to bottom.
import type { Size } from '@/lib/generator/raster/recipes';
import { applyBasicAdjustments, type BasicEditAdjustments, isAdjusted } from './adjustments';
import { createContext } from './context';

interface PngStart extends Size {
  readonly adjustments: BasicEditAdjustments;
}

export type PngRequest = PngStart | Uint8ClampedArray<ArrayBuffer>;
/** The file, or an error message. */
export type PngResponse = Blob | string;

interface PngJob extends PngStart {
  readonly context: OffscreenCanvasRenderingContext2D;
  row: number;
}

let job: PngJob | undefined;

async function handleRequest(request: PngRequest): Promise<PngResponse | undefined> {
  if ('adjustments' in request) {
    job = { ...request, context: createContext(request.width, request.height), row: 0 };
    return;
  }
  if (!job) return;
  const { width, height, adjustments, context } = job;
  if (isAdjusted(adjustments)) applyBasicAdjustments(request, adjustments);
  const strip = new ImageData(request, width);
  context.putImageData(strip, 0, job.row);
  job.row += strip.height;
  if (job.row < height) return;
  return context.canvas.convertToBlob({ type: 'image/png' }).catch(() => 'Failed to create blob');
}

self.onmessage = async ({ data }: MessageEvent<PngRequest>) => {
  const response = await handleRequest(data).catch(
    (error): PngResponse => (error instanceof Error ? error.message : String(error)),
  );
  if (response !== undefined) self.postMessage(response);
};
