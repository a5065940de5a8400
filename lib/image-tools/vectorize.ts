/** Turns images into SVG on this device: no service, no credits. A worker does it, as a photo takes seconds. */
import tracerUrl from 'vtracer-wasm/vtracer.wasm?url';
import type { PixelImage } from '@/lib/generator/raster/recipes';
import type { VectorizeOptions, VectorizeResult } from './tracing';
import type { TracingAnswer, TracingRequest } from './tracing.worker';

export type { VectorizeOptions, VectorizeResult } from './tracing';

/** When `signal` ends it, it fails with the signal's reason. */
export function vectorizeImageData(
  { data, width, height }: PixelImage,
  options: VectorizeOptions = {},
  signal?: AbortSignal,
): Promise<VectorizeResult> {
  return runTracer({ data, width, height }, options, signal);
}

/** For all that the page engine decodes, except SVG. */
export function vectorizeImageBlob(
  blob: Blob,
  options: VectorizeOptions = {},
  signal?: AbortSignal,
): Promise<VectorizeResult> {
  return runTracer(blob, options, signal);
}

let loading: Promise<WebAssembly.Module> | undefined;

/** Compiled once for all workers. After a failure the next call tries again. */
function loadTracer(): Promise<WebAssembly.Module> {
  loading ??= WebAssembly.compileStreaming(fetch(tracerUrl)).catch((error) => {
    loading = undefined;
    throw error;
  });
  return loading;
}

async function runTracer(
  image: TracingRequest['image'],
  options: VectorizeOptions,
  signal: AbortSignal | undefined,
): Promise<VectorizeResult> {
  signal?.throwIfAborted();
  const tracer = await loadTracer();
  signal?.throwIfAborted();
  const worker = hireWorker();
  const end = new AbortController();
  const answer = new Promise<TracingAnswer>((resolve, reject) => {
    const { signal: until } = end;
    worker.addEventListener('message', ({ data }: MessageEvent<TracingAnswer>) => resolve(data), { signal: until });
    worker.addEventListener('error', ({ message }) => reject(new Error(message || 'The tracer could not start')), {
      signal: until,
    });
    signal?.addEventListener('abort', () => reject(signal.reason), { signal: until });
    worker.postMessage({ tracer, image, options } satisfies TracingRequest);
  });
  try {
    const settled = await answer;
    if ('error' in settled) throw settled.error;
    keepForNext(worker);
    return settled.result;
  } finally {
    end.abort();
    if (worker !== idleWorker) worker.terminate();
  }
}

const IDLE_MS = 30_000;

/** To start one takes as long as to trace a small icon, and sets have many. */
let idleWorker: Worker | undefined;
let idleTimer: ReturnType<typeof setTimeout> | undefined;

function hireWorker(): Worker {
  clearTimeout(idleTimer);
  const worker = idleWorker ?? new Worker(new URL('./tracing.worker.ts', import.meta.url), { type: 'module' });
  idleWorker = undefined;
  return worker;
}

function keepForNext(worker: Worker): void {
  if (idleWorker) return;
  idleWorker = worker;
  idleTimer = setTimeout(() => {
    worker.terminate();
    idleWorker = undefined;
  }, IDLE_MS);
}
