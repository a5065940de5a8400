import { useCallback, useEffect, useState } from 'react';
import { MATERIAL_DELETED_EVENT, RECENT_MATERIALS_UPDATE_EVENT } from '@/client/materials/material-events';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { CloudMaterialKind, DesktopMaterial } from '@/desktop/shared/materials';
import { removeExtension } from '@/lib/utils/file-name';

export interface RecentMaterialItem {
  readonly id: string;
  readonly imageUrl: string;
  readonly type: CloudMaterialKind;
  readonly displayName: string;
  /** Milliseconds since 1970. */
  readonly usedAt: number;
}

const LIMIT = 10;

/** The images on this device that were used or added last. Each user has their own. */
export function useRecentMaterials(userId: string | null) {
  const [list, setList] = useState<{ readonly userId: string | null; readonly items: readonly RecentMaterialItem[] }>({
    userId,
    items: [],
  });

  useEffect(() => {
    let isWanted = true;
    const load = async () => {
      try {
        const materials = (await getDesktopBridge()?.materials.list({ limit: LIMIT })) ?? [];
        if (isWanted) setList((known) => ({ userId, items: keepNewerUses(materials.map(toRecentItem), known.items) }));
      } catch (error) {
        console.error('Failed to load recent materials:', error);
      }
    };
    load();
    window.addEventListener(RECENT_MATERIALS_UPDATE_EVENT, load);
    window.addEventListener(MATERIAL_DELETED_EVENT, load);
    return () => {
      isWanted = false;
      window.removeEventListener(RECENT_MATERIALS_UPDATE_EVENT, load);
      window.removeEventListener(MATERIAL_DELETED_EVENT, load);
    };
  }, [userId]);

  /** Puts it in front at once; the store follows. */
  const markAsUsed = useCallback((id: string) => {
    const usedAt = Date.now();
    setList(({ userId, items }) => ({
      userId,
      items: sortByUse(items.map((item) => (item.id === id ? { ...item, usedAt } : item))),
    }));
    getDesktopBridge()
      ?.materials.touch(id)
      .catch((error) => console.error('Failed to update Desktop material lastUsedAt:', error));
  }, []);

  return { items: list.userId === userId ? list.items : [], markAsUsed };
}

export function toRecentItem(material: DesktopMaterial): RecentMaterialItem {
  const { id, assetUrl, kind, remoteKind, displayName, originalName, lastUsedAt, createdAt } = material;
  return {
    id,
    imageUrl: assetUrl,
    type: kind === 'ai' || remoteKind === 'ai' ? 'ai' : 'uploaded',
    displayName: displayName || removeExtension(originalName ?? '') || 'Material',
    usedAt: lastUsedAt ?? createdAt,
  };
}

/** The store may not have heard yet of what was used a moment ago. */
function keepNewerUses(items: readonly RecentMaterialItem[], known: readonly RecentMaterialItem[]) {
  const knownUses = new Map(known.map(({ id, usedAt }) => [id, usedAt]));
  return sortByUse(items.map((item) => ({ ...item, usedAt: Math.max(item.usedAt, knownUses.get(item.id) ?? 0) })));
}

const sortByUse = (items: readonly RecentMaterialItem[]) => items.toSorted((a, b) => b.usedAt - a.usedAt);
