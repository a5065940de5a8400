/** What pages write into the host's log. */

export const DESKTOP_DIAGNOSTIC_LEVELS = ['debug', 'info', 'warn', 'error'] as const;

export type DesktopDiagnosticLevel = (typeof DESKTOP_DIAGNOSTIC_LEVELS)[number];

export interface DesktopDiagnosticEvent {
  readonly level: DesktopDiagnosticLevel;
  /** Letters, digits and `._:-` only, as in the event and the keys of the details. */
  readonly scope: string;
  readonly event: string;
  readonly details?: Readonly<Record<string, string | number | boolean | null>>;
}
