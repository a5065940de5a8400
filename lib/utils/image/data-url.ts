import { decodeDataUrl } from './decode-data-url';

export function readAsDataUrl(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error ?? new Error('Failed to read file'));
    reader.readAsDataURL(file);
  });
}

const MAX_NAMED_FILES = 8;
let namedFiles: readonly { readonly url: string; readonly file: Blob; readonly source: string }[] = [];

/** Returns an object URL for a file from `url`. It is the same for the same file, so that caches recognise it. */
export function getObjectUrl(url: string, file: Blob): string {
  const known = namedFiles.find((one) => one.url === url && one.file.size === file.size && one.file.type === file.type);
  const named = known ?? { url, file, source: URL.createObjectURL(file) };
  namedFiles = [...namedFiles.filter((one) => one !== named), named];
  for (const old of namedFiles.slice(0, -MAX_NAMED_FILES)) URL.revokeObjectURL(old.source);
  namedFiles = namedFiles.slice(-MAX_NAMED_FILES);
  return named.source;
}

/** Loads a file from any URL. Base64 data URLs are decoded here because the browser takes seconds for long ones. */
export async function fetchFile(address: string): Promise<Blob> {
  const named = namedFiles.find(({ source }) => source === address);
  if (named) return named.file;
  const head = /^data:([^,]*);base64,/.exec(address.slice(0, 200));
  if (!head) return (await fetch(address)).blob();
  return new Blob([decodeDataUrl(address)], { type: head[1] ?? '' });
}
