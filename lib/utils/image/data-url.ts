import { decodeDataUrl } from './decode-data-url';

export function readAsDataUrl(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error ?? new Error('Failed to read file'));
    reader.readAsDataURL(file);
  });
}

const MAX_CACHED_URLS = 8;
let cachedUrls: readonly { readonly url: string; readonly file: Blob; readonly source: string }[] = [];

/** Returns an object URL for a file from `url`. It is the same for the same file, so that caches recognise it. */
export function getObjectUrl(url: string, file: Blob): string {
  const cached = cachedUrls.find(
    (entry) => entry.url === url && entry.file.size === file.size && entry.file.type === file.type,
  );
  const current = cached ?? { url, file, source: URL.createObjectURL(file) };
  cachedUrls = [...cachedUrls.filter((entry) => entry !== current), current];
  for (const old of cachedUrls.slice(0, -MAX_CACHED_URLS)) URL.revokeObjectURL(old.source);
  cachedUrls = cachedUrls.slice(-MAX_CACHED_URLS);
  return current.source;
}

/** Loads a file from any URL. Base64 data URLs are decoded here because the browser takes seconds for long ones. */
export async function fetchFile(url: string): Promise<Blob> {
  const cached = cachedUrls.find(({ source }) => source === url);
  if (cached) return cached.file;
  const head = /^data:([^,]*);base64,/.exec(url.slice(0, 200));
  if (!head) return (await fetch(url)).blob();
  return new Blob([decodeDataUrl(url)], { type: head[1] ?? '' });
}
