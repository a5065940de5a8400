/** Entries that pages write to the host's log. */

export const DESKTOP_DIAGNOSTIC_LEVELS = ['debug', 'info', 'warn', 'error'] as const;

export type DesktopDiagnosticLevel = (typeof DESKTOP_DIAGNOSTIC_LEVELS)[number];

export interface DesktopDiagnosticEvent {
  readonly level: DesktopDiagnosticLevel;
  /** Only letters, digits and `._:-` are allowed, as in `event` and the keys of `details`. */
  readonly scope: string;
  readonly event: string;
  readonly details?: Readonly<Record<string, string | number | boolean | null>>;
}
