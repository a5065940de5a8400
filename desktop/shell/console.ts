import { spawn } from 'node:child_process';

/**
 * On Windows, Node opens a console window when it is started from the desktop or by a link. Closing that window would
 * end the application, so it restarts itself in a process without a console.
 */
export function restartWithoutConsole(): void {
  if (process.platform !== 'win32' || !process.stdout.isTTY) return;
  spawn(process.execPath, process.argv.slice(1), { detached: true, stdio: 'ignore' });
  process.exit();
}
