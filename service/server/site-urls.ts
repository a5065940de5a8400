// Checks URLs: the service accepts requests only from this machine, and its pages link only to it.
import { SERVICE_ORIGIN } from '@/config/deployment';
import type { Call } from './call';

export function isLocalUrl(url: string): boolean {
  const hostname = URL.canParse(url) ? new URL(url).hostname : '';
  return hostname === '127.0.0.1' || hostname === 'localhost';
}

/** Resolves a path or URL from a request against the host of the request. Null when it leads to another site. */
export function toSiteUrl({ headers }: Pick<Call, 'headers'>, url: string): URL | null {
  const origin = `http://${headers.host}`;
  if (!URL.canParse(url, origin)) return null;
  const resolved = new URL(url, origin);
  // Clients may use URLs of the public site, which this service replaces.
  const target =
    resolved.origin === SERVICE_ORIGIN
      ? new URL(resolved.pathname + resolved.search + resolved.hash, origin)
      : resolved;
  return /^https?:$/.test(target.protocol) && isLocalUrl(target.href) ? target : null;
}
