// Records and stored texts hold addresses such as `glimbra-local://material/<id>`. The engine knows no such
// schemes, so the page server answers the same addresses below its own origin.

const LOCAL_FOLDER = '/glimbra-local/';

/** True for the address at which a page finds one that begins with `glimbra-local:`. */
export const isLocalPageAddress = (url: string): boolean => url.startsWith(LOCAL_FOLDER);

/** Where a page finds what `url` names. Every address that isn't one of ours comes back as it was. */
export function toPageAddress(url: string): string {
  if (url.startsWith('glimbra-local://')) return LOCAL_FOLDER + url.slice('glimbra-local://'.length);
  if (url.startsWith('glimbra-app://renderer/')) return url.slice('glimbra-app://renderer'.length);
  return url;
}

/** The address that records have for what a page finds at `url`. */
export const toRecordAddress = (url: string): string =>
  isLocalPageAddress(url) ? `glimbra-local://${url.slice(LOCAL_FOLDER.length)}` : url;
