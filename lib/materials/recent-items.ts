/** The images in the strip of recent materials, merged from this device and the cloud. */

import type { CloudMaterialKind, DesktopMaterial } from '@/desktop/shared/materials';
import { textOrNull } from '@/lib/utils/records';
import { defaultMaterialName, effectiveLastUsedAt } from './desktop-items';
import { desktopMaterialKind } from './kinds';
import type { MaterialTime } from './library-items';
import { materialTimeMs } from './material-time';
import { isDesktopMaterialId, isLocalImageId } from './material-url';

export interface RecentMaterialItem {
  readonly id: string;
  readonly imageUrl: string;
  readonly type: CloudMaterialKind;
  readonly lastUsedAt?: MaterialTime | null;
  readonly createdAt?: MaterialTime | null;
  readonly editSetId?: string | null;
  readonly displayName?: string | null;
  /** The cloud id of an image that is also stored on this device. */
  readonly desktopRemoteId?: string | null;
  readonly mimeType?: string | null;
}

type Items = readonly RecentMaterialItem[];

const LIMIT = 10;

export function desktopMaterialToRecentItem(material: DesktopMaterial): RecentMaterialItem {
  const { id, assetUrl, createdAt, remoteId, details, mimeType } = material;
  return {
    id,
    imageUrl: assetUrl,
    type: desktopMaterialKind(material),
    lastUsedAt: effectiveLastUsedAt(material) ?? createdAt,
    createdAt,
    editSetId: textOrNull(details.editSetId),
    displayName: defaultMaterialName(material),
    desktopRemoteId: remoteId,
    mimeType,
  };
}

/** Returns the same key for a cloud image and its copy on this device. */
export const getRecentKey = ({ id, desktopRemoteId }: RecentMaterialItem): string => desktopRemoteId || id;

export function getRecentCloudId({ id, desktopRemoteId }: RecentMaterialItem): string | null {
  return desktopRemoteId || (isLocalImageId(id) ? null : id);
}

export const recentSortTime = ({ lastUsedAt, createdAt }: RecentMaterialItem): number =>
  materialTimeMs(lastUsedAt) || materialTimeMs(createdAt);

/** Lists each image once, the last used ones first. */
export function mergeRecentMaterials(items: Items): Items {
  const merged: RecentMaterialItem[] = [];
  for (const given of items) {
    const item = { ...given, id: given.id.trim(), imageUrl: given.imageUrl.trim() };
    if (!item.id || !item.imageUrl) continue;
    const index = merged.findIndex((known) => isSameRecentMaterial(known, item));
    const known = merged[index];
    if (known) merged[index] = combine(known, item);
    else merged.push(item);
  }
  return merged.sort((a, b) => recentSortTime(b) - recentSortTime(a)).slice(0, LIMIT);
}

/** Keeps later times of use that are already shown, because a list that was just read may lack the latest ones. */
export function keepNewerUses(items: Items, shown: Items): Items {
  const uses = new Map(shown.flatMap(({ id, imageUrl, lastUsedAt }) => [id, imageUrl].map((key) => [key, lastUsedAt])));
  return items.map((item) => {
    const lastUsedAt = uses.get(item.id) ?? uses.get(item.imageUrl);
    return materialTimeMs(lastUsedAt) > materialTimeMs(item.lastUsedAt) ? { ...item, lastUsedAt } : item;
  });
}

export function isSameRecentMaterial(a: RecentMaterialItem, b: RecentMaterialItem): boolean {
  const [cloudIdA, cloudIdB] = [getRecentCloudId(a), getRecentCloudId(b)];
  if (cloudIdA && cloudIdB) return cloudIdA === cloudIdB;
  return a.id === b.id || (a.type === b.type && a.imageUrl === b.imageUrl);
}

function combine(known: RecentMaterialItem, item: RecentMaterialItem): RecentMaterialItem {
  const winner = chooseWinner(known, item);
  const loser = winner === known ? item : known;
  return {
    ...winner,
    lastUsedAt: chooseLater(winner.lastUsedAt, loser.lastUsedAt),
    createdAt: chooseLater(winner.createdAt, loser.createdAt),
    editSetId: winner.editSetId ?? loser.editSetId ?? null,
    displayName: winner.displayName ?? loser.displayName ?? null,
    desktopRemoteId: winner.desktopRemoteId ?? loser.desktopRemoteId ?? null,
    mimeType: winner.mimeType ?? loser.mimeType ?? null,
  };
}

/** Prefers images in the host's store because they are also available offline. */
function chooseWinner(known: RecentMaterialItem, item: RecentMaterialItem): RecentMaterialItem {
  const isOnDevice = ({ id, desktopRemoteId }: RecentMaterialItem) =>
    isDesktopMaterialId(id) || Boolean(desktopRemoteId);
  const isStoredByPage = ({ id }: RecentMaterialItem) => id.startsWith('local-');
  if (isOnDevice(known) !== isOnDevice(item)) return isOnDevice(known) ? known : item;
  if (isStoredByPage(known) !== isStoredByPage(item)) return isStoredByPage(known) ? item : known;
  return recentSortTime(item) >= recentSortTime(known) ? item : known;
}

const chooseLater = (a: RecentMaterialItem['lastUsedAt'], b: RecentMaterialItem['lastUsedAt']) =>
  materialTimeMs(b) > materialTimeMs(a) ? b : a;
