// Records and stored texts contain addresses such as `glimbra-local://material/<id>`. The engine doesn't support such
// schemes, so the page server serves them below its own origin.

const LOCAL_FOLDER = '/glimbra-local/';

/** Whether this is the page's form of a `glimbra-local:` address. */
export const isLocalPageAddress = (url: string): boolean => url.startsWith(LOCAL_FOLDER);

/** Converts an address from a record to the form that pages can load. Returns other addresses unchanged. */
export function toPageAddress(url: string): string {
  if (url.startsWith('glimbra-local://')) return LOCAL_FOLDER + url.slice('glimbra-local://'.length);
  if (url.startsWith('glimbra-app://renderer/')) return url.slice('glimbra-app://renderer'.length);
  return url;
}

/** Converts an address from a page to the form in records. Returns other addresses unchanged. */
export const toRecordAddress = (url: string): string =>
  isLocalPageAddress(url) ? `glimbra-local://${url.slice(LOCAL_FOLDER.length)}` : url;
