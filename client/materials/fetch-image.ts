import { toPageAddress } from '@/desktop/bridge/client.page';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import type { StorageNamespace } from '@/desktop/shared/status';

/**
 * Loads the bytes at any address that a record can hold: a stored material, an image of the service, for which only
 * the host has the session, another site's, or a data URL. The account counts for the service only.
 */
export function fetchImage(url: string, expectedNamespace?: StorageNamespace, signal?: AbortSignal): Promise<Response> {
  return isServiceUrl(url) ? universalFetch(url, { expectedNamespace, signal }) : fetch(toPageAddress(url), { signal });
}

export function isServiceUrl(url: string): boolean {
  const path = URL.parse(url, location.href)?.pathname;
  return path === '/api' || path?.startsWith('/api/') === true;
}

export async function loadImage(url: string): Promise<Blob> {
  const response = await fetchImage(url);
  if (!response.ok) throw new Error(`Failed to load image: HTTP ${response.status}`);
  return response.blob();
}
