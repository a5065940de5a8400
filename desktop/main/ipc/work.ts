// Files through the system's dialogs, icons from the hidden page, and tools that run in the editor's.
import type { HostBridge } from '../bridge-handlers';
import { assertBytes } from './assertions';
import type { DesktopIpcOptions } from './options';

export function registerWorkHandlers(
  bridge: HostBridge,
  { files, exportWorker, rendererTools }: DesktopIpcOptions,
): void {
  // Where a page's file goes is for the user to say.
  bridge.handle('desktop:files:save-binary', (request) => {
    assertBytes(request.data);
    return files.saveBinary({ ...request, outputPath: undefined });
  });
  bridge.handle('desktop:files:choose-export-directory', (request) => files.chooseExportDirectory(request));
  bridge.handle('desktop:files:export-files', ({ outputDirectory, ...request }) => {
    for (const { data } of request.files) assertBytes(data);
    const isChosen = files.isChosenExportDirectory(outputDirectory);
    return files.exportFiles({ ...request, outputDirectory: isChosen ? outputDirectory : undefined });
  });
  bridge.handle('desktop:files:read-binary', () => files.readBinary());

  bridge.handle('desktop:exports:render', (request) => exportWorker.render(request));
  bridge.handle('desktop:exports:mark-ready', (_, { page }) => exportWorker.handleReady(page.id));
  bridge.handle('desktop:exports:render-result', (answer) => exportWorker.handleResult(answer));

  bridge.handle('desktop:mcp:renderer-ready', (_, { window }) => rendererTools.markRendererReady(window));
  bridge.handle('desktop:mcp:tool-result', (answer) => rendererTools.handleResult(answer));
}
