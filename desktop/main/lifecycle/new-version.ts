// What a new version tells the one that tries it.
import { deletePendingInstall } from '../updater/install-record';
import { tellTrial } from '../updater/trial';
import type { DesktopHost } from './host';

/** A new version that is silent for long counts as one that hangs. */
export function reportProgress({ installation }: DesktopHost): void {
  if (installation?.isOnTrial()) tellTrial('under way');
}

/** A locked keyring asks for a password when the first secret is read, and holds the process until somebody is there. */
export function readFirstSecret({ installation, store }: DesktopHost): void {
  if (!installation?.isOnTrial()) return;
  tellTrial('asks the user');
  store?.ensureLocalMcpToken();
  tellTrial('under way');
}

/** This version works: its page has asked for the host, or its services run and there is to be no page. */
export function confirmVersion({ installation, store }: DesktopHost): void {
  if (!installation?.isOnTrial()) return;
  try {
    installation.confirm();
    if (store) deletePendingInstall(store);
  } catch (error) {
    console.warn('[DesktopUpdate] The next start will try this version again:', error);
  }
  tellTrial('works');
}
