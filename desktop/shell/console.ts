import { spawn } from 'node:child_process';

/**
 * On Windows, Node gets a console from whoever has none to share, as the desktop and links: a black window beside ours, and
 * who closes it ends the application. So it goes on in a process of its own without one.
 */
export function leaveConsole(): void {
  if (process.platform !== 'win32' || !process.stdout.isTTY) return;
  spawn(process.execPath, process.argv.slice(1), { detached: true, stdio: 'ignore' });
  process.exit();
}
