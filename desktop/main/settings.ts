// Settings from environment variables and arguments. Switches are read at each use, durations once.
import { isDesktopPackaged } from './configuration';

const isOn = (name: string): boolean => process.env[name] === '1';

const isBackgroundStart = (): boolean =>
  isOn('GLIMBRA_DESKTOP_START_IN_TRAY') || process.argv.includes('--background') || process.argv.includes('--tray');

export const isTrayDisabled = (): boolean => isOn('GLIMBRA_DESKTOP_DISABLE_TRAY');

export const shouldStartWithMainWindow = (): boolean => isTrayDisabled() || !isBackgroundStart();

/** Whether closing the main window may leave the host running in the tray. */
export const canUseTrayPersistence = (): boolean =>
  !isTrayDisabled() && (isDesktopPackaged() || isBackgroundStart() || isOn('GLIMBRA_DESKTOP_KEEP_IN_TRAY'));

/** Node fires timers with a longer delay at once. */
const MAX_TIMER_MS = 2 ** 31 - 1;

export function readDuration(name: string, fallbackMs: number, minimumMs: number): number {
  const value = Number(process.env[name]);
  const duration = Number.isFinite(value) && value > 0 ? value : fallbackMs;
  return Math.min(Math.max(duration, minimumMs), MAX_TIMER_MS);
}

export const HIDDEN_MAIN_WINDOW_IDLE_MS = readDuration('GLIMBRA_DESKTOP_HIDDEN_WINDOW_IDLE_MS', 300_000, 10_000);
export const GRACEFUL_QUIT_FALLBACK_MS = readDuration('GLIMBRA_DESKTOP_QUIT_FALLBACK_MS', 10_000, 5000);
export const SERVICE_SUPERVISOR_INTERVAL_MS = readDuration(
  'GLIMBRA_DESKTOP_SERVICE_SUPERVISOR_INTERVAL_MS',
  15_000,
  5000,
);
export const LOCAL_MCP_RESTART_DELAYS_MS = [1000, 2000, 5000, 10_000, 30_000] as const;
