// Addresses on this machine: who may ask, and where a page of the service may lead.
import { SERVICE_ORIGIN } from '@/config/deployment';
import type { Call } from './call';

export function isLocal(address: string): boolean {
  const hostname = URL.canParse(address) ? new URL(address).hostname : '';
  return hostname === '127.0.0.1' || hostname === 'localhost';
}

/** A path or address that a caller named, seen from the address it asked; nothing when it leads to another site. */
export function toSiteAddress({ headers }: Pick<Call, 'headers'>, address: string): URL | null {
  const origin = `http://${headers.host}`;
  if (!URL.canParse(address, origin)) return null;
  const named = new URL(address, origin);
  // The application knows the public site, for which this one stands.
  const target = named.origin === SERVICE_ORIGIN ? new URL(named.pathname + named.search + named.hash, origin) : named;
  return /^https?:$/.test(target.protocol) && isLocal(target.href) ? target : null;
}
