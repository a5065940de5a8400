// Tool calls of agents that run in the editor's page. They may need a window that the user never sees.
import { setTimeout as wait } from 'node:timers/promises';
import type { ShellWindow } from '@/desktop/shell/types';
import type { DesktopHost } from '../host';
import { sendToMainWindow } from '../page-notices';
import { cancelHiddenMainWindowCleanup, scheduleHiddenMainWindowCleanup } from './hidden-window';

/** So long the user waits for a window in which an agent is at work. */
const TOOL_CALLS_LIMIT_MS = 10_000;
/** Within this time after a change the page has told us the editor's new state. */
const EDITOR_REPORT_MS = 300;
const POLL_MS = 50;

export function rendererToolCallStarted(host: DesktopHost): void {
  host.activeRendererToolCalls++;
  cancelHiddenMainWindowCleanup(host);
}

export function rendererToolCallEnded(host: DesktopHost): void {
  host.activeRendererToolCalls = Math.max(0, host.activeRendererToolCalls - 1);
  host.lastRendererToolCallAt = Date.now();
  scheduleHiddenMainWindowCleanup(host);
}

/** Resolves when no tool call runs and the editor's state is stored, or after the limit. */
export async function waitForRendererTools(host: DesktopHost): Promise<void> {
  const deadline = Date.now() + TOOL_CALLS_LIMIT_MS;
  const isBusy = () => host.activeRendererToolCalls > 0 || Date.now() - host.lastRendererToolCallAt < EDITOR_REPORT_MS;
  while (isBusy() && Date.now() < deadline) await wait(POLL_MS);
}

/**
 * The window loads its page anew to be seen, and a new page starts with an empty editor. What agents have made in the
 * old one comes back as soon as the new one takes it.
 */
export function carryEditorState(host: DesktopHost, window: ShellWindow): void {
  const { store, rendererTools } = host;
  rendererTools.markRendererNotReadyById(window.page.id);
  const namespace = store?.getActiveNamespace();
  const snapshot = store?.getCurrentEditorSnapshot();
  if (!store || !snapshot || host.lastRendererToolCallAt === 0) return;
  rendererTools.waitForRendererReady(window, 'editor state').then(
    () => {
      if (store.getActiveNamespace() !== namespace) return;
      store.setCurrentEditorSnapshot(snapshot);
      sendToMainWindow(host, 'desktop:editor:snapshot-updated', snapshot);
    },
    (error: unknown) => console.warn('[Desktop] The editor state of the hidden window was not restored:', error),
  );
}
