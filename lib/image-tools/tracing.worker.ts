// Traces images, so that the page stays responsive.
import initialize, { to_svg } from 'vtracer-wasm';
import type { PixelImage } from '@/lib/generator/raster/recipes';
import { decodeImage } from '@/lib/utils/image/decode-image';
import type { WorkerResponse } from '@/lib/utils/worker-pool';
import { traceImage, type VectorizeOptions } from './tracing';

export interface TracingRequest {
  readonly tracer: WebAssembly.Module;
  readonly image: PixelImage | Blob;
  readonly options: VectorizeOptions;
}

self.onmessage = async ({ data }: MessageEvent<TracingRequest>) => self.postMessage(await handleRequest(data));

async function handleRequest({ tracer, image, options }: TracingRequest): Promise<WorkerResponse> {
  try {
    await initialize({ module_or_path: tracer });
    const pixels = image instanceof Blob ? await readPixels(image) : image;
    return { result: traceImage(to_svg, pixels, options) };
  } catch (error) {
    return { error };
  }
}

async function readPixels(file: Blob): Promise<PixelImage> {
  const bitmap = await decodeImage(file);
  try {
    const { width, height } = bitmap;
    const context = new OffscreenCanvas(width, height).getContext('2d');
    if (!context) throw new Error('Failed to get 2D context');
    context.drawImage(bitmap, 0, 0);
    return context.getImageData(0, 0, width, height);
  } finally {
    bitmap.close();
  }
}
