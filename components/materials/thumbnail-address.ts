/**
 * The service keeps a small copy of every picture, at the picture's own address with `thumb=1`. So does the host where
 * the system makes such copies; with `form=webp` it makes one itself, everywhere.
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
