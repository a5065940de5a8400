// The application itself: its window, external links, updates and quitting.
import type { Sender, Shell, ShellWindow } from '@/desktop/shell/types';
import type { HostBridge } from '../bridge-handlers';
import { shouldEnableDesktopDevTools } from '../configuration';
import { consumeRepairNotice } from '../store/repair/notice';
import type { DesktopIpcOptions } from './options';

export function registerAppHandlers(
  bridge: HostBridge,
  shell: Pick<Shell, 'openExternal'>,
  options: DesktopIpcOptions,
): void {
  const { updateService } = options;
  bridge.handle('desktop:app:open-external', (url) => shell.openExternal(url), parseWebUrl);
  bridge.handle('desktop:open-support', (expectedNamespace) => options.openSupport(expectedNamespace), parseNamespace);
  bridge.handle('desktop:app:open-dev-tools', (_, sender) => {
    const { page } = windowOf(sender);
    if (!shouldEnableDesktopDevTools()) throw new Error('Desktop DevTools are disabled for this build');
    page.openDevTools();
  });
  bridge.handle('desktop:app:window-control', (action, sender) => {
    const window = windowOf(sender);
    switch (action) {
      case 'minimize':
        return window.minimize();
      case 'toggle-maximize':
        return window.isMaximized ? window.unmaximize() : window.maximize();
      case 'close':
        return window.close();
      default:
        throw new Error('Unsupported window control action');
    }
  });
  bridge.handle('desktop:app:consume-pending-about-open-request', () => options.consumePendingAboutOpenRequest());
  bridge.handle('desktop:app:consume-pending-payment-return', () => options.consumePendingPaymentReturn());
  // A hidden window's page works for agents. It reloads before the user sees it, and then gets the notice.
  bridge.handle(
    'desktop:app:consume-repair-notice',
    (_, sender) => windowOf(sender).isVisible && consumeRepairNotice(options.store),
  );
  bridge.handle('desktop:app:quit', () => {
    options.quitApp(); // not awaited: the page may have to answer a question first
  });
  bridge.handle('desktop:app:leave-answer', (answer) => options.handleLeaveAnswer(answer));

  bridge.handle('desktop:updates:get-status', () => updateService.getStatus());
  bridge.handle('desktop:updates:consume-install-result', () => updateService.consumeInstallResult());
  bridge.handle('desktop:updates:check', () => updateService.checkForUpdates());
  bridge.handle('desktop:updates:download', () => updateService.downloadUpdate());
  bridge.handle('desktop:updates:install', () => {
    updateService.installUpdate();
  });
}

function windowOf({ window }: Sender): ShellWindow {
  if (window.isDestroyed) throw new Error('No window is associated with this renderer');
  return window;
}

/** The system opens other URLs with other programs, so only those of web pages are allowed. */
function parseWebUrl(message: unknown): string {
  const { protocol, href } = new URL(String(message));
  if (protocol !== 'http:' && protocol !== 'https:') throw new Error('Only http(s) URLs can be opened externally');
  return href;
}

function parseNamespace(message: unknown): string | undefined {
  if (message !== undefined && typeof message !== 'string') throw new Error('unauthorized');
  return message;
}
