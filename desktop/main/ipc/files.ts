import type { HostBridge } from '../bridge-handlers';
import { assertBytes } from './assertions';
import type { DesktopIpcOptions } from './options';

/** Only the user can choose where a page's files are saved. */
export function registerFileHandlers(bridge: HostBridge, { files }: DesktopIpcOptions): void {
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
}
