/** Access to the host for page code, which may also run without one. */
import { SERVICE_ORIGIN } from '@/config/deployment';
import type { DesktopBridge } from '@/desktop/shared/bridge';
import type { DesktopStatus } from '@/desktop/shared/status';

export { getKeyName } from '@/desktop/shell/page/key-name.page';
export { isLocalPageUrl, toPageUrl, toRecordUrl } from '@/desktop/shell/page/local-url';

declare global {
  interface Window {
    /** Set only in the desktop application's own pages. */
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

/** Returns the URL of a page on the public web site. */
export function getDesktopPublicUrl(path: string): string {
  return new URL(path, SERVICE_ORIGIN).href;
}
