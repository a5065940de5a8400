// The host's handlers for every operation of the bridge.
import type { Shell } from '@/desktop/shell/types';
import { createHostBridge } from '../bridge-handlers';
import { noteStoreFailure } from '../store/repair/notice';
import { registerAccountHandlers } from './account';
import { registerApiHandlers } from './api';
import { registerAppHandlers } from './app';
import { registerDiagnosticsHandlers } from './diagnostics';
import { registerEditorRecordHandlers } from './editor-records';
import { registerFileHandlers } from './files';
import { registerMaterialHandlers } from './materials';
import { registerModelHandlers } from './models';
import type { DesktopIpcOptions } from './options';
import { registerPageWorkHandlers } from './page-work';
import { registerSyncHandlers } from './sync';

export { normalizeDesktopDiagnostic } from './diagnostics';
export type { DesktopIpcOptions } from './options';

/** Called once per run, when all services exist. */
export function registerDesktopIpcHandlers(shell: Shell, options: DesktopIpcOptions): void {
  const bridge = createHostBridge(shell.messaging, (error) => noteStoreFailure(options.store, error));
  registerAccountHandlers(bridge, options);
  registerAppHandlers(bridge, shell, options);
  registerDiagnosticsHandlers(bridge);
  registerModelHandlers(bridge, shell, options);
  registerMaterialHandlers(bridge, options);
  registerEditorRecordHandlers(bridge, options);
  registerSyncHandlers(bridge, options);
  registerApiHandlers(bridge, options);
  registerFileHandlers(bridge, options);
  registerPageWorkHandlers(bridge, options);
}
