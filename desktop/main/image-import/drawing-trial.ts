// Finds out by trying whether an SVG can be drawn in a reasonable time. What its text alone gives away, the pages' own
// check knows; this one knows the rest, such as filters that grow with the picture. What was drawn serves as a thumbnail.
import { type ChildProcess, fork } from 'node:child_process';
import { getDesktopAssetPath } from '../configuration';

/** The process ends itself long before, unless the machine is very busy. */
const LIMIT_MS = 40_000;
const IDLE_MS = 20_000;
/** Of the drawing library, for shapes that are drawn again too often. */
const TOO_MUCH = /exceed|too many|limit/i;

let child: ChildProcess | null = null;
let idleTimer: NodeJS.Timeout | undefined;
let lastTrial: Promise<unknown> = Promise.resolve();

/** Null for what merely can't be read, and where no process can be started. */
type Trial = Uint8Array<ArrayBuffer> | 'too-long' | null;

export const drawsTooLong = async (drawing: Uint8Array): Promise<boolean> => (await tryNext(drawing)) === 'too-long';

/** A small WebP picture of a drawing, or of the photo at a path; null when there is none. */
export async function drawSmall(source: Uint8Array | string): Promise<Uint8Array<ArrayBuffer> | null> {
  const trial = await tryNext(source);
  return trial === 'too-long' ? null : trial;
}

/** One after the other. */
function tryNext(source: Uint8Array | string): Promise<Trial> {
  const trial = lastTrial.then(() => tryOut(source));
  lastTrial = trial.catch(() => undefined);
  return trial;
}

async function tryOut(source: Uint8Array | string): Promise<Trial> {
  clearTimeout(idleTimer);
  child ??= startProcess();
  const tried = child;
  const trial = await new Promise<Trial>((resolve) => {
    const limit = setTimeout(() => tried.kill('SIGKILL'), LIMIT_MS);
    const settle = (result: Trial) => {
      clearTimeout(limit);
      tried.removeAllListeners();
      resolve(result);
    };
    tried.once('message', (answer) =>
      settle(answer instanceof Uint8Array ? new Uint8Array(answer) : TOO_MUCH.test(String(answer)) ? 'too-long' : null),
    );
    tried.once('exit', (code) => {
      child = null;
      settle(code === null || code > 1 || process.platform === 'win32' ? 'too-long' : null);
    });
    tried.once('error', (error) => {
      console.warn('[Images] A drawing could not be tried out:', error);
      child = null;
      settle(null);
    });
    tried.send(source);
  });
  idleTimer = setTimeout(endProcess, IDLE_MS).unref();
  return trial;
}

function startProcess(): ChildProcess {
  const started = fork(getDesktopAssetPath('draw-small.mjs'), {
    serialization: 'advanced',
    execArgv: [],
    stdio: 'ignore',
  });
  started.unref();
  started.channel?.unref();
  return started;
}

function endProcess(): void {
  child?.kill('SIGKILL');
  child = null;
}
