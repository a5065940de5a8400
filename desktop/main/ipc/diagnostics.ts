// Pages may write into the host's log, in a form that keeps it readable.
import { DESKTOP_DIAGNOSTIC_LEVELS, type DesktopDiagnosticEvent } from '@/desktop/shared/diagnostics';
import { isRecord } from '@/lib/utils/records';
import type { HostBridge } from '../bridge-handlers';
import { logDesktopDiagnostic } from '../logging';

const MAX_SCOPE_LENGTH = 80;
const MAX_EVENT_LENGTH = 120;
const MAX_DETAILS = 50;
const MAX_KEY_LENGTH = 80;
const MAX_TEXT_LENGTH = 2000;

export function registerDiagnosticsHandlers(bridge: HostBridge): void {
  bridge.listen('desktop:diagnostics:log', (payload, { page }) => {
    const diagnostic = normalizeDesktopDiagnostic(payload);
    if (!diagnostic) return;
    const { level, scope, event, details } = diagnostic;
    logDesktopDiagnostic(level, `renderer.${page.id}.${scope}`, event, details);
  });
}

/** Returns null for payloads that don't belong in the log. */
export function normalizeDesktopDiagnostic(payload: unknown): DesktopDiagnosticEvent | null {
  if (!isRecord(payload)) return null;
  const level = DESKTOP_DIAGNOSTIC_LEVELS.find((known) => known === payload.level);
  const scope = normalizeDiagnosticLabel(payload.scope, MAX_SCOPE_LENGTH);
  const event = normalizeDiagnosticLabel(payload.event, MAX_EVENT_LENGTH);
  if (!level || !scope || !event) return null;
  const details = normalizeDetails(payload.details);
  return details ? { level, scope, event, details } : { level, scope, event };
}

function normalizeDiagnosticLabel(value: unknown, maxLength: number): string | null {
  if (typeof value !== 'string') return null;
  const label = value.trim().slice(0, maxLength);
  return /^[A-Za-z0-9._:-]+$/.test(label) ? label : null;
}

function normalizeDetails(value: unknown): DesktopDiagnosticEvent['details'] | null {
  if (!isRecord(value)) return null;
  const details: Record<string, string | number | boolean | null> = {};
  for (const [name, detail] of Object.entries(value).slice(0, MAX_DETAILS)) {
    const key = normalizeDiagnosticLabel(name, MAX_KEY_LENGTH);
    if (!key) continue;
    if (typeof detail === 'string') details[key] = detail.slice(0, MAX_TEXT_LENGTH);
    else if (typeof detail === 'number' || typeof detail === 'boolean' || detail === null) details[key] = detail;
  }
  return Object.keys(details).length > 0 ? details : null;
}
