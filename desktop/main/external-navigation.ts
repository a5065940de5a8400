// Keeps windows on the application's own pages. Links that lead elsewhere open in the system's browser.
import type { Shell, ShellPage } from '@/desktop/shell/types';
import { DESKTOP_RENDERER_PROTOCOL, getRemoteApiBaseUrl } from './configuration';

type SystemBrowser = Pick<Shell, 'openExternal'>;

/** Pages of the public web site that our pages link to as if they were their own. */
const PUBLIC_BROWSER_PATH = /^\/(?:(?:zh|ko|ja)\/)?(?:privacy-policy|terms-of-service|faq|download|pricing)(?:\/|$)/;
const EXTERNAL_PROTOCOLS = ['http:', 'https:', 'mailto:'];

const parseUrl = (text: string): URL | null => (URL.canParse(text) ? new URL(text) : null);

const isDesktopRendererUrl = ({ protocol, hostname }: URL): boolean =>
  protocol === `${DESKTOP_RENDERER_PROTOCOL}:` && hostname === 'renderer';

const hasHttpOrigin = ({ protocol }: URL): boolean => protocol === 'http:' || protocol === 'https:';

/** Null for URLs that the system must not open. `rendererOrigin` is the origin of the page with the link. */
export function resolveDesktopExternalUrl(rawUrl: string, rendererOrigin?: string | null): string | null {
  const url = parseUrl(rawUrl);
  if (!url) return null;
  const isOwn = isDesktopRendererUrl(url) || (hasHttpOrigin(url) && url.origin === rendererOrigin);
  if (isOwn && PUBLIC_BROWSER_PATH.test(url.pathname)) {
    return new URL(url.pathname + url.search + url.hash, getRemoteApiBaseUrl()).href;
  }
  return EXTERNAL_PROTOCOLS.includes(url.protocol) ? url.href : null;
}

export function openDesktopExternalUrl(browser: SystemBrowser, rawUrl: string, rendererOrigin?: string | null): void {
  const url = resolveDesktopExternalUrl(rawUrl, rendererOrigin);
  if (url === null) {
    console.warn('[DesktopNavigation] Blocked unsupported external URL:', rawUrl);
    return;
  }
  browser.openExternal(url).catch((error: unknown) => {
    console.error('[DesktopNavigation] Failed to open external URL:', error);
  });
}

export function registerDesktopExternalNavigation(
  browser: SystemBrowser,
  { page }: { readonly page: Pick<ShellPage, 'on' | 'url'> },
): void {
  page.on('new-window', ({ url }) => openDesktopExternalUrl(browser, url, parseUrl(page.url)?.origin));
  page.on('will-navigate', (event) => {
    const [target, current] = [parseUrl(event.url), parseUrl(page.url)];
    if (target && current && staysInWindow(target, current)) return;
    event.preventDefault();
    if (target && current) openDesktopExternalUrl(browser, event.url, current.origin);
  });
}

function staysInWindow(target: URL, current: URL): boolean {
  if (PUBLIC_BROWSER_PATH.test(target.pathname)) return false;
  const areOwnPages = isDesktopRendererUrl(target) && isDesktopRendererUrl(current);
  return areOwnPages || (hasHttpOrigin(target) && hasHttpOrigin(current) && target.origin === current.origin);
}
