/** The bytes of a base64 data URL. */
export function decodeDataUrl(url: string): Uint8Array<ArrayBuffer> {
  const end = url.indexOf('#');
  const binary = atob(url.slice(url.indexOf(',') + 1, end < 0 ? undefined : end));
  const bytes = new Uint8Array(binary.length);
  for (let index = 0; index < binary.length; index++) bytes[index] = binary.charCodeAt(index);
  return bytes;
}
