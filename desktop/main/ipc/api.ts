// Requests to the remote service, and the socket on which it reports AI jobs.
import type { ShellWindow } from '@/desktop/shell/types';
import { isNewWorkRequest } from '@/lib/operations/admission';
import type { HostBridge } from '../bridge-handlers';
import { DesktopAgentStreams } from '../remote-api/agent-streams';
import type { DesktopIpcOptions } from './options';

const DEFAULT_TAB_ID = 'desktop';

export function registerApiHandlers(bridge: HostBridge, options: DesktopIpcOptions): void {
  const { remoteApi, aiJobWebSocket, keepHiddenWindow } = options;
  const streams = new DesktopAgentStreams(remoteApi);
  const endStreamsWithPage = watchStreamOwners(streams);
  bridge.handle('desktop:api:request', (request) => {
    // The page may be making an icon set, and still has to order its further sheets.
    if (isNewWorkRequest(request.url, request.method ?? 'GET')) keepHiddenWindow();
    return remoteApi.request(request);
  });
  bridge.handle('desktop:api:stream-open', ({ id, request }, { page, window }) => {
    endStreamsWithPage(window);
    return streams.open(page.id, id, request);
  });
  bridge.handle('desktop:api:stream-read', (id, { page }) => streams.read(page.id, id));
  bridge.handle('desktop:api:stream-cancel', (id, { page }) => streams.cancel(page.id, id));

  bridge.handle('desktop:ai-jobs:get-state', () => aiJobWebSocket.getState());
  bridge.handle('desktop:ai-jobs:connect', () => aiJobWebSocket.connect());
  bridge.handle('desktop:ai-jobs:disconnect', () => aiJobWebSocket.disconnect());
  bridge.handle('desktop:ai-jobs:reconnect', () => aiJobWebSocket.reconnect());
  bridge.handle('desktop:ai-jobs:ping', () => aiJobWebSocket.ping());
  bridge.handle('desktop:ai-jobs:subscribe', ({ predictionIds, tabId }) =>
    aiJobWebSocket.subscribe(keepTexts(predictionIds), typeof tabId === 'string' ? tabId : DEFAULT_TAB_ID),
  );
  bridge.handle('desktop:ai-jobs:unsubscribe', ({ predictionIds }) =>
    aiJobWebSocket.unsubscribe(keepTexts(predictionIds)),
  );
}

/** Cancels a page's streams when the page closes or loads another document. */
function watchStreamOwners(streams: DesktopAgentStreams): (window: ShellWindow) => void {
  const owners = new Set<number>();
  return (window) => {
    const { page } = window;
    if (owners.has(page.id)) return;
    owners.add(page.id);
    page.on('navigated', ({ isSameDocument }) => {
      if (!isSameDocument) streams.cancelOwner(page.id);
    });
    window.once('closed', () => {
      streams.cancelOwner(page.id);
      owners.delete(page.id);
    });
  };
}

const keepTexts = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((entry) => typeof entry === 'string') : [];
