// Work that the host delegates to pages: the hidden page draws icons, the editor's page runs tools.
import type { HostBridge } from '../bridge-handlers';
import type { DesktopIpcOptions } from './options';

export function registerPageWorkHandlers(bridge: HostBridge, { exportWorker, rendererTools }: DesktopIpcOptions): void {
  bridge.handle('desktop:exports:render', (request) => exportWorker.render(request));
  bridge.handle('desktop:exports:mark-ready', (_, { page }) => exportWorker.handleReady(page.id));
  bridge.handle('desktop:exports:render-result', (response) => exportWorker.handleResult(response));

  bridge.handle('desktop:mcp:renderer-ready', (_, { window }) => rendererTools.markRendererReady(window));
  bridge.handle('desktop:mcp:tool-result', (response, { page }) => rendererTools.handleResult(response, page.id));
}
