// Checks addresses: the service accepts requests only from this machine, and its pages link only to it.
import { SERVICE_ORIGIN } from '@/config/deployment';
import type { Call } from './call';

export function isLocal(address: string): boolean {
  const hostname = URL.canParse(address) ? new URL(address).hostname : '';
  return hostname === '127.0.0.1' || hostname === 'localhost';
}

/** Resolves a path or URL from a request against the host of the request. Null when it leads to another site. */
export function toSiteAddress({ headers }: Pick<Call, 'headers'>, address: string): URL | null {
  const origin = `http://${headers.host}`;
  if (!URL.canParse(address, origin)) return null;
  const named = new URL(address, origin);
  // Clients may use URLs of the public site, which this service replaces.
  const target = named.origin === SERVICE_ORIGIN ? new URL(named.pathname + named.search + named.hash, origin) : named;
  return /^https?:$/.test(target.protocol) && isLocal(target.href) ? target : null;
}
