// Loads one network, runs it and releases its memory.
import { InferenceSession, Tensor } from 'onnxruntime-web/jspi';
import { describeError } from '@/lib/utils/describe-error';
import { sha256Hex } from '@/lib/utils/hash-text';
import type {
  BackgroundRemovalAssets,
  BackgroundRemovalDiagnostic,
  BackgroundRemovalProgress,
  BackgroundRemovalProvider,
  BackgroundRemovalStage,
} from './messages';
import { BACKGROUND_REMOVAL_MODEL } from './model';
import type { Plane, Size } from './surfaces';

/** One attempt to remove a background, with its callbacks. */
export interface RemovalRun {
  readonly assets: BackgroundRemovalAssets;
  readonly provider: BackgroundRemovalProvider;
  readonly report: (phase: BackgroundRemovalProgress['phase'], progress: number, detail: string) => void;
  readonly log: (
    event: string,
    about?: Partial<Pick<BackgroundRemovalDiagnostic, 'level' | 'stage' | 'details'>>,
  ) => void;
}

export interface StageInput extends Size {
  readonly name: string;
  /** All values of the first channel, then all of the next one. */
  readonly values: Float32Array;
}

/** Progress in percent when a network is initialised, when it starts and when it is done. */
export const BACKGROUND_REMOVAL_STAGE_PROGRESS = {
  depth: { initializing: 10, running: 15, completed: 35 },
  matting: { initializing: 45, running: 50, completed: 65 },
  refiner: { initializing: 75, running: 80, completed: 95 },
} as const;

/** Returns a function that gives the time since this call, in whole milliseconds. */
export function startTimer(): () => number {
  const start = performance.now();
  return () => Math.round(performance.now() - start);
}

/** Runs a network and returns its first output, in the size that the network chose. */
export async function runModelStage(run: RemovalRun, stage: BackgroundRemovalStage, input: StageInput): Promise<Plane> {
  const { provider, report, log } = run;
  const points = BACKGROUND_REMOVAL_STAGE_PROGRESS[stage];
  const { name, values, width, height } = input;
  const tensor = new Tensor('float32', values, [1, values.length / (width * height), height, width]);
  let session: InferenceSession | undefined;
  try {
    session = await createSession(run, stage);
    report('processing', points.running, `${stage} inference (${provider})`);
    log('inference_started', { stage });
    const getDuration = startTimer();
    const outputs = await session.run({ [name]: tensor });
    log('inference_completed', { stage, details: { durationMs: getDuration() } });
    report('processing', points.completed, `${stage} complete (${provider})`);
    return takeFirstOutput(stage, session.outputNames, outputs);
  } catch (error) {
    log('model_stage_failed', { level: 'error', stage, details: { error: describeError(error) } });
    throw error;
  } finally {
    await session?.release();
    tensor.dispose();
  }
}

/** A separate function, so that the file's bytes can be freed once the session exists. */
async function createSession(run: RemovalRun, stage: BackgroundRemovalStage): Promise<InferenceSession> {
  const bytes = await loadModelBytes(run, stage);
  run.report(
    'processing',
    BACKGROUND_REMOVAL_STAGE_PROGRESS[stage].initializing,
    `${stage} model initialization (${run.provider})`,
  );
  run.log('session_initializing', { stage });
  const getDuration = startTimer();
  const session = await InferenceSession.create(bytes, {
    executionProviders: [run.provider],
    graphOptimizationLevel: 'all',
    logSeverityLevel: 3,
  });
  run.log('session_ready', { stage, details: { durationMs: getDuration() } });
  return session;
}

function takeFirstOutput(
  stage: BackgroundRemovalStage,
  names: readonly string[],
  outputs: InferenceSession.ReturnType,
): Plane {
  try {
    const output = outputs[names[0] ?? ''];
    if (!output) throw new Error(`${stage} model returned no output`);
    const { data, dims, type } = output;
    if (!(data instanceof Float32Array)) throw new Error(`Expected float32 output, received ${type}`);
    return { values: data, width: dims.at(-1) ?? 0, height: dims.at(-2) ?? 0 };
  } finally {
    for (const output of Object.values(outputs)) output.dispose();
  }
}

async function loadModelBytes(run: RemovalRun, stage: BackgroundRemovalStage): Promise<Uint8Array<ArrayBuffer>> {
  const file = run.assets.model[stage];
  const getDuration = startTimer();
  run.log('asset_load_started', { stage: file.id, details: { bytes: file.bytes } });
  // The browser's cache may hold an error page, or a file that an earlier build loaded from this URL.
  const bytes = await fetchModelBytes(run, stage, 'force-cache').catch(() => fetchModelBytes(run, stage, 'reload'));
  run.log('asset_loaded', { stage: file.id, details: { bytes: file.bytes, durationMs: getDuration() } });
  return bytes;
}

async function fetchModelBytes(
  { assets: { model }, report }: RemovalRun,
  stage: BackgroundRemovalStage,
  cache: RequestCache,
): Promise<Uint8Array<ArrayBuffer>> {
  const file = model[stage];
  const response = await fetch(file.url, { cache });
  if (!response.ok || !response.body) throw new Error(`Failed to load ${file.id} model (${response.status})`);
  const bytes = new Uint8Array(file.bytes);
  const before = getBytesBefore(model, stage);
  let count = 0;
  for await (const chunk of response.body) {
    if (count + chunk.length > file.bytes) throw new Error(`${file.id} model is larger than its manifest entry`);
    bytes.set(chunk, count);
    count += chunk.length;
    report('downloading', Math.round((100 * (before + count)) / BACKGROUND_REMOVAL_MODEL.totalBytes), file.id);
  }
  if (count < file.bytes) {
    throw new Error(`${file.id} model size mismatch: expected ${file.bytes}, received ${count}`);
  }
  if ((await sha256Hex(bytes)) !== file.sha256) throw new Error(`${file.id} model checksum mismatch`);
  return bytes;
}

/** The bytes of the networks that are loaded before this one. The progress covers all of them. */
function getBytesBefore(model: BackgroundRemovalAssets['model'], stage: BackgroundRemovalStage): number {
  if (stage === 'depth') return 0;
  return stage === 'matting' ? model.depth.bytes : model.depth.bytes + model.matting.bytes;
}
