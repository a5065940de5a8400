import type { StorageNamespace } from '@/desktop/shared/status';
import { openDesktopSupport } from '@/lib/support/vaskel/open-support';
import { getRemoteApiBaseUrl } from '../configuration';
import type { DesktopHost } from './host';

export async function openSupport(host: DesktopHost, expectedNamespace?: StorageNamespace): Promise<void> {
  const { shell, store, remoteApi } = host;
  const openExternal = (url: string) => shell.openExternal(url);
  await openDesktopSupport({ store, remoteApi, publicOrigin: getRemoteApiBaseUrl(), openExternal }, expectedNamespace);
}

/** For the menu, where no page can report the failure. */
export async function contactSupport(host: DesktopHost): Promise<void> {
  try {
    await openSupport(host);
  } catch {
    await host.shell.dialogs.showMessage({
      type: 'info',
      title: 'Glimbra Support',
      message: 'Support is unavailable',
      detail: 'Verify your account email and try again. If support is unavailable, try again later.',
    });
  }
}
