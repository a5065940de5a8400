import { decodeDataUrl } from './decode-data-url';

/** The base64 data URL of a file, with the file's own type. */
export function readAsDataUrl(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error ?? new Error('Failed to read file'));
    reader.readAsDataURL(file);
  });
}

/** The file at an address of any kind. The page engine takes seconds to load a long data URL. */
export async function fetchFile(address: string): Promise<Blob> {
  const head = /^data:([^,]*);base64,/.exec(address.slice(0, 200));
  if (!head) return (await fetch(address)).blob();
  return new Blob([decodeDataUrl(address)], { type: head[1] ?? '' });
}
