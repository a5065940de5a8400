/** How page code gets at the host, and learns whether there is one. */
import { SERVICE_ORIGIN } from '@/config/deployment';
import type { DesktopBridge } from '@/desktop/shared/bridge';
import type { DesktopStatus } from '@/desktop/shared/status';

export { getKeyName } from '@/desktop/shell/page/key-name.page';
export { isLocalPageAddress, toPageAddress, toRecordAddress } from '@/desktop/shell/page/local-address';

declare global {
  interface Window {
    /** Only in the desktop application's own pages. */
    readonly glimbra?: DesktopBridge;
  }
}

export function getDesktopBridge(): DesktopBridge | null {
  return window.glimbra ?? null;
}

export function isDesktopRuntime(): boolean {
  return getDesktopBridge() !== null;
}

export async function getDesktopStatus(): Promise<DesktopStatus | null> {
  return getDesktopBridge()?.app.getStatus() ?? null;
}

/** The address of a page of the public web site. */
export function getDesktopPublicUrl(path: string): string {
  return new URL(path, SERVICE_ORIGIN).href;
}
