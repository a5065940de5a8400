// Finds out by trying whether an SVG can be drawn in a reasonable time. What its text alone gives away, the pages' own
// check knows; this one knows the rest, such as filters that grow with the picture.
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

/** One after the other. False for what merely can't be read, and where no process can be started. */
export function drawsTooLong(drawing: Uint8Array): Promise<boolean> {
  const trial = lastTrial.then(() => tryOut(drawing));
  lastTrial = trial.catch(() => undefined);
  return trial;
}

async function tryOut(drawing: Uint8Array): Promise<boolean> {
  clearTimeout(idleTimer);
  child ??= startProcess();
  const tried = child;
  const isTooMuch = await new Promise<boolean>((resolve) => {
    const limit = setTimeout(() => tried.kill('SIGKILL'), LIMIT_MS);
    const settle = (result: boolean) => {
      clearTimeout(limit);
      tried.removeAllListeners();
      resolve(result);
    };
    tried.once('message', (answer) => settle(TOO_MUCH.test(String(answer))));
    tried.once('exit', (code) => {
      child = null;
      settle(code === null || code > 1 || process.platform === 'win32');
    });
    tried.once('error', (error) => {
      console.warn('[Images] A drawing could not be tried out:', error);
      child = null;
      settle(false);
    });
    tried.send(drawing);
  });
  idleTimer = setTimeout(endProcess, IDLE_MS).unref();
  return isTooMuch;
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
