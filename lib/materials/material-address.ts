/** How records name the images that lie on this device. */

const LOCAL_SCHEME = 'glimbra-local:';
const MATERIAL_ADDRESS = /^glimbra-local:\/\/material\/([^/?#]+)/;

/** A material's own id; the service never gives one that begins so. */
export const isDesktopMaterialId = (id: string): boolean => id.startsWith('mat_');

/** Ids that mean something on this device only. */
export const isLocalImageId = (id: string): boolean => isDesktopMaterialId(id) || id.startsWith('local-');

export const isLocalAddress = (url: string): boolean => url.startsWith(LOCAL_SCHEME);

export const toMaterialAddress = (id: string): string => `${LOCAL_SCHEME}//material/${encodeURIComponent(id)}`;

/** Where the host has a small picture of a stored image, for lists. */
export const toSmallPictureAddress = (address: string): string => `${address}?thumb=1&form=webp`;

/** All that pages load of one image: itself, the thumbnail of the system, and the host's own (`toThumbnailAddress`). */
export const listLoadedAddresses = (address: string): readonly string[] => [
  address,
  `${address}?thumb=1`,
  toSmallPictureAddress(address),
];

/** Null when the address is none of a stored material. */
export function getAddressedMaterialId(url: string): string | null {
  const id = MATERIAL_ADDRESS.exec(url)?.[1];
  if (!id) return null;
  try {
    return decodeURIComponent(id);
  } catch {
    return null;
  }
}
