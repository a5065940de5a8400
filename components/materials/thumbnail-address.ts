/**
 * With `thumb=1`, an image's URL returns a small copy. The service has one of every image. The host makes PNG copies
 * only where the system can, and WebP copies (`form=webp`) everywhere.
 */
import { isLocalPageAddress } from '@/desktop/bridge/client.page';
import { isLocalAddress } from '@/lib/materials/material-address';

export function toThumbnailAddress(url: string): string {
  if (url.includes('.svg') || url.includes('ai-vectorized') || /^(blob|data):/.test(url)) return url;
  const address = URL.parse(url, location.origin);
  if (!address) return `${url}${url.includes('?') ? '&' : '?'}thumb=1`;
  address.searchParams.set('thumb', '1');
  if (isLocalAddress(url) || isLocalPageAddress(url)) address.searchParams.set('form', 'webp');
  return address.href;
}
