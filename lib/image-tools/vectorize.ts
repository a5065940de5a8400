/** Converts images to SVG on this device, without service or credits. A worker does it because photos take seconds. */
import tracerUrl from 'vtracer-wasm/vtracer.wasm?url';
import type { PixelImage } from '@/lib/generator/raster/recipes';
import { WorkerPool } from '@/lib/utils/worker-pool';
import type { VectorizeOptions, VectorizeResult } from './tracing';
import type { TracingRequest } from './tracing.worker';

export type { VectorizeOptions, VectorizeResult } from './tracing';

/** Rejects with the signal's reason when `signal` is aborted. */
export function vectorizeImageData(
  { data, width, height }: PixelImage,
  options: VectorizeOptions = {},
  signal?: AbortSignal,
): Promise<VectorizeResult> {
  return runTracer({ data, width, height }, options, signal);
}

/** Accepts all formats that the browser decodes, except SVG. */
export function vectorizeImageBlob(
  blob: Blob,
  options: VectorizeOptions = {},
  signal?: AbortSignal,
): Promise<VectorizeResult> {
  return runTracer(blob, options, signal);
}

let loading: Promise<WebAssembly.Module> | undefined;

/** Compiles the tracer once for all workers. After a failure, the next call tries again. */
function loadTracer(): Promise<WebAssembly.Module> {
  loading ??= WebAssembly.compileStreaming(fetch(tracerUrl)).catch((error) => {
    loading = undefined;
    throw error;
  });
  return loading;
}

const pool = new WorkerPool<TracingRequest>(
  () => new Worker(new URL('./tracing.worker.ts', import.meta.url), { type: 'module' }),
);

async function runTracer(
  image: TracingRequest['image'],
  options: VectorizeOptions,
  signal: AbortSignal | undefined,
): Promise<VectorizeResult> {
  signal?.throwIfAborted();
  return pool.run({ tracer: await loadTracer(), image, options }, signal);
}
