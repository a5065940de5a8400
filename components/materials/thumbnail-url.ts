/**
 * With `thumb=1`, an image's URL returns a small copy. The service has one of every image. The host makes PNG copies
 * only where the system can, and WebP copies (`form=webp`) everywhere.
 */
import { isLocalPageUrl } from '@/desktop/bridge/client.page';
import { isLocalUrl } from '@/lib/materials/material-url';

export function toThumbnailUrl(url: string): string {
  if (url.includes('.svg') || url.includes('ai-vectorized') || /^(blob|data):/.test(url)) return url;
  const parsed = URL.parse(url, location.origin);
  if (!parsed) return `${url}${url.includes('?') ? '&' : '?'}thumb=1`;
  parsed.searchParams.set('thumb', '1');
  if (isLocalUrl(url) || isLocalPageUrl(url)) parsed.searchParams.set('form', 'webp');
  return parsed.href;
}
