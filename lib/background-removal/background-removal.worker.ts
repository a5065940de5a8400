// Removes the background of one image. Runs in a worker because a network blocks its thread for seconds.
import { env } from 'onnxruntime-web/jspi';
import { describeError } from '@/lib/utils/describe-error';
import type { BackgroundRemovalWorkerMessage, BackgroundRemovalWorkerRequest } from './messages';
import { type RemovalRun, startTimer } from './model-stage';
import { runBackgroundRemovalPipeline } from './pipeline';
import { decodeImagePixels, releaseSurface } from './surfaces';

const send = (message: BackgroundRemovalWorkerMessage) => postMessage(message);

addEventListener('message', async ({ data }: MessageEvent<BackgroundRemovalWorkerRequest>) => {
  if (data.type !== 'process') return;
  const { assets, provider } = data;
  const run: RemovalRun = {
    assets,
    provider,
    report: (phase, progress, detail) => send({ type: 'progress', phase, progress, detail }),
    log: (event, about) => send({ type: 'diagnostic', diagnostic: { level: 'info', event, provider, ...about } }),
  };
  const getDuration = startTimer();
  try {
    await configureEngine(run);
    run.log('pipeline_started');
    const surface = await decodeImagePixels(data.blob);
    const blob = await runBackgroundRemovalPipeline(surface, run).finally(() => releaseSurface(surface));
    run.log('pipeline_completed', { details: { durationMs: getDuration() } });
    send({ type: 'complete', blob });
  } catch (error) {
    const message = error instanceof Error ? error.message : 'Background removal failed';
    const details = { durationMs: getDuration(), error: describeError(error) };
    run.log('pipeline_failed', { level: 'error', details });
    send({ type: 'error', message, provider });
  }
});

async function configureEngine({ assets: { wasmUrl }, provider }: RemovalRun): Promise<void> {
  env.logLevel = 'error';
  Object.assign(env.wasm, { numThreads: 1, proxy: false, wasmPaths: { wasm: wasmUrl } });
  // Browsers have `navigator.gpu` even without a graphics card, and the engine would fail only after loading a network.
  if (provider === 'webgpu' && !(await navigator.gpu?.requestAdapter())) {
    throw new Error('WebGPU is unavailable in the background removal worker');
  }
}
