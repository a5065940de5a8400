import type { Shell } from '@/desktop/shell/types';
import { type HostBridge, sendToPage } from '../bridge-handlers';
import { logDesktopDiagnostic } from '../logging';
import type { DesktopIpcOptions } from './options';

export function registerModelHandlers(
  bridge: HostBridge,
  shell: Pick<Shell, 'windows'>,
  { modelManager }: DesktopIpcOptions,
): void {
  bridge.handle('desktop:models:get-status', ({ modelId }) => modelManager.getStatus(modelId));
  bridge.handle('desktop:models:ensure', ({ modelId }) => modelManager.ensure(modelId));
  bridge.handle('desktop:models:remove', ({ modelId }) => modelManager.remove(modelId));
  modelManager.on('progress', (progress) => {
    for (const { page } of shell.windows()) {
      if (!page.isDestroyed) sendToPage(page, 'desktop:models:progress', progress);
    }
  });
  modelManager.on('diagnostic', ({ level, scope, event, details }) =>
    logDesktopDiagnostic(level, `main.${scope}`, event, details),
  );
}
