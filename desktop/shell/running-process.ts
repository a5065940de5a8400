import type { ChildProcess } from 'node:child_process';
import { setTimeout as wait } from 'node:timers/promises';

const EXIT_TIMEOUT_MS = 5000;

/** Also true for the processes of other users. */
export function isProcessRunning(processId: number): boolean {
  try {
    return process.kill(processId, 0);
  } catch (error) {
    return error instanceof Error && 'code' in error && error.code === 'EPERM';
  }
}

const hasEnded = ({ pid, exitCode, signalCode }: ChildProcess): boolean =>
  pid === undefined || exitCode !== null || signalCode !== null;

/** Kills the process if it doesn't end in time. */
export async function endProcess(child: ChildProcess): Promise<void> {
  child.kill();
  for (const deadline = Date.now() + EXIT_TIMEOUT_MS; !hasEnded(child); await wait(50)) {
    if (Date.now() > deadline) child.kill('SIGKILL');
  }
}
