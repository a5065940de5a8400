import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { BackgroundRemovalDiagnostic } from '@/lib/background-removal/messages';

/** Logs to the host or, without one, to the console, which gets only warnings and errors. */
export function logBackgroundRemovalDiagnostic(diagnostic: BackgroundRemovalDiagnostic): void {
  const { level, event, provider, stage } = diagnostic;
  const details = { provider, ...(stage && { stage }), ...diagnostic.details };
  const bridge = getDesktopBridge();
  if (bridge) bridge.diagnostics.log({ level, scope: 'background-removal', event, details });
  else if (level !== 'info') console[level](`[BackgroundRemoval:${event}]`, details);
}
