// An application that can't start, or loses its window for good, tells the user why before it ends.
import { BrowserFailure, NoBrowser, OutdatedBrowser } from '@/desktop/shell/engine/browser-failure';
import { RemoteInstance } from '@/desktop/shell/instance';
import type { Shell } from '@/desktop/shell/types';
import { DESKTOP_APP_NAME } from '../configuration';
import { isDiskFull } from '../store/disk-reserve';
import { findInstallation } from '../updater/installation';

const NO_ACCESS = /^(EACCES|EPERM|EROFS|SQLITE_READONLY|SQLITE_CANTOPEN|SQLITE_PERM)/;

/** Resolves when the user has closed the message; the process then ends with exit code 1. A signal ends it at once. */
export async function endFailedStart(
  { app, dialogs }: Pick<Shell, 'app' | 'dialogs'>,
  error: unknown,
  hasStarted = false,
): Promise<void> {
  console.error(hasStarted ? 'Glimbra has to close:' : 'Failed to start Glimbra:', error);
  const installation = findInstallation();
  if (installation?.isOnTrial()) return app.exit(1); // the previous version opens instead
  // No version would fare better, so the start doesn't count against this one.
  if (isDiskFull(error) || lacksAccess(error) || isSelfExplanatory(error)) installation?.uncountThisStart();
  app.releaseSingleInstanceLock(); // the user can start the application again before closing the message
  const message = hasStarted ? 'Glimbra had to close' : 'Glimbra could not start';
  const detail = describeFailure(error);
  await dialogs
    .showMessage({ type: 'error', title: DESKTOP_APP_NAME, message, detail })
    .catch(() => console.error(`${message}. ${detail}`)); // printed last, where users of a terminal look first
  app.exit(1);
}

/** Returns the reason, and what to do. */
export function describeFailure(error: unknown): string {
  const reason = error instanceof Error ? error.message : String(error);
  if (isDiskFull(error)) return 'The disk is full. Free up some space, then start Glimbra again.';
  if (isSelfExplanatory(error)) return reason;
  if (error instanceof BrowserFailure) {
    return `${reason}\n\nGlimbra needs this browser to show its window. ${adviseOnBrowser(error)}`;
  }
  if (lacksAccess(error)) {
    return `Glimbra can’t write to its data folder. Check that you have write permission, then start Glimbra again.\n\n${reason}`;
  }
  return `${reason}\n\nIf this happens again, restart your computer or reinstall Glimbra. Your images will be kept.`;
}

/** An outdated browser always fails. Any other may work the next time. */
function adviseOnBrowser(error: BrowserFailure): string {
  // The variable takes precedence over installed browsers.
  const replace = process.env.GLIMBRA_DESKTOP_BROWSER ? 'set GLIMBRA_DESKTOP_BROWSER to' : 'install';
  const remedy = `the browser or ${replace} another one (Chromium, Chrome or Edge)`;
  return error instanceof OutdatedBrowser
    ? `Update ${remedy}, then start Glimbra again.`
    : `Start Glimbra again. If that doesn’t help, update ${remedy}.`;
}

/** Whether the error's own message says what to do. */
const isSelfExplanatory = (error: unknown): boolean => error instanceof NoBrowser || error instanceof RemoteInstance;

function lacksAccess(error: unknown): boolean {
  if (!(error instanceof Error)) return false;
  // On a disk that can't be written, creating a folder fails with all kinds of codes.
  return NO_ACCESS.test('code' in error ? String(error.code) : '') || ('syscall' in error && error.syscall === 'mkdir');
}
