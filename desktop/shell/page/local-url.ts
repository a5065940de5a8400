// Records and stored texts contain URLs such as `glimbra-local://material/<id>`. The engine doesn't support such
// schemes, so the page server serves them below its own origin.

const LOCAL_FOLDER = '/glimbra-local/';

/** Whether this is the page's form of a `glimbra-local:` URL. */
export const isLocalPageUrl = (url: string): boolean => url.startsWith(LOCAL_FOLDER);

/** Converts a URL from a record to the form that pages can load. Returns other URLs unchanged. */
export function toPageUrl(url: string): string {
  if (url.startsWith('glimbra-local://')) return LOCAL_FOLDER + url.slice('glimbra-local://'.length);
  if (url.startsWith('glimbra-app://renderer/')) return url.slice('glimbra-app://renderer'.length);
  return url;
}

/** Converts a URL from a page to the form in records. Returns other URLs unchanged. */
export const toRecordUrl = (url: string): string =>
  isLocalPageUrl(url) ? `glimbra-local://${url.slice(LOCAL_FOLDER.length)}` : url;
