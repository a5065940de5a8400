/** The ids and URLs of images that are stored on this device. */

const LOCAL_SCHEME = 'glimbra-local:';
const MATERIAL_URL = /^glimbra-local:\/\/material\/([^/?#]+)/;

/** Whether the id is one of the host's store. Ids from the service never begin like this. */
export const isDesktopMaterialId = (id: string): boolean => id.startsWith('mat_');

/** Whether the id is only valid on this device. */
export const isLocalImageId = (id: string): boolean => isDesktopMaterialId(id) || id.startsWith('local-');

export const isLocalUrl = (url: string): boolean => url.startsWith(LOCAL_SCHEME);

export const toMaterialUrl = (id: string): string => `${LOCAL_SCHEME}//material/${encodeURIComponent(id)}`;

/** Returns the URL of the host's thumbnail of a stored image, for lists. */
export const toSmallImageUrl = (url: string): string => `${url}?thumb=1&form=webp`;

/** All URLs from which pages load an image: its own, the system's thumbnail, and the host's thumbnail. */
export const listLoadedUrls = (url: string): readonly string[] => [url, `${url}?thumb=1`, toSmallImageUrl(url)];

/** Null when the URL doesn't belong to a stored material. */
export function getMaterialIdFromUrl(url: string): string | null {
  const id = MATERIAL_URL.exec(url)?.[1];
  if (!id) return null;
  try {
    return decodeURIComponent(id);
  } catch {
    return null;
  }
}
