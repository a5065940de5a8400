import { useEffect, useState } from 'react';
import { onUserSignOut } from '@/client/account/sign-out-event';
import {
  MATERIAL_SELECTED_EVENT,
  onMaterialsDeleted,
  RECENT_MATERIALS_UPDATE_EVENT,
} from '@/client/materials/material-events';
import { markRecentMaterialUsed, openRecentMaterials } from '@/client/materials/recent-materials';
import type { RecentMaterialsOwner } from '@/client/materials/recent-source';
import { scheduleAfterPageSettled } from '@/client/page/settled';
import { isDesktopRuntime } from '@/desktop/bridge/client.page';
import { keepNewerUses, mergeRecentMaterials, type RecentMaterialItem } from '@/lib/materials/recent-items';

type Items = readonly RecentMaterialItem[];

export interface RecentMaterialsProps extends RecentMaterialsOwner {
  /** Shown until the lists are loaded. */
  readonly initialMaterials: Items;
}

/** The images that were used or added last, separately for each user. */
export function useRecentMaterials({ userId, hasCloudSubscription, initialMaterials }: RecentMaterialsProps) {
  const [state, setState] = useState({ userId, items: mergeRecentMaterials(initialMaterials), isLoading: true });
  if (state.userId !== userId) setState({ userId, items: [], isLoading: true });

  const change = (update: (items: Items) => Items) =>
    setState((shown) =>
      shown.userId === userId ? { ...shown, items: mergeRecentMaterials(update(shown.items)) } : shown,
    );

  useEffect(() => {
    const unmount = new AbortController();
    let run = new AbortController();
    let cancelRefresh = () => {};

    const recent = openRecentMaterials({ userId, hasCloudSubscription }, (items) =>
      change((shown) => keepNewerUses(items, shown)),
    );

    const report = (signal: AbortSignal) => (error: unknown) => {
      if (!signal.aborted) console.error('Failed to load recent materials:', error);
    };
    const load = async () => {
      run.abort();
      run = new AbortController();
      const { signal } = run;
      await recent.load(signal).catch(report(signal));
      if (!signal.aborted) setState((shown) => ({ ...shown, isLoading: false }));
    };
    const refresh = () => {
      recent.loadLocal(unmount.signal).catch(report(unmount.signal));
      cancelRefresh();
      cancelRefresh = scheduleAfterPageSettled(load, { idleTimeoutMs: 1000 });
    };

    load();
    const listen = { signal: unmount.signal };
    window.addEventListener(RECENT_MATERIALS_UPDATE_EVENT, refresh, listen);
    if (!isDesktopRuntime()) window.addEventListener('focus', refresh, listen); // other tabs may have changed the lists
    window.addEventListener(
      MATERIAL_SELECTED_EVENT,
      ({ detail }) => {
        const now = Date.now();
        change((items) => [{ ...detail, lastUsedAt: now, createdAt: now }, ...items]);
      },
      listen,
    );
    onMaterialsDeleted((deletedIds) => {
      // A list that is still loading may contain the deleted images.
      run.abort();
      recent.removeDeleted(deletedIds);
      change((items) =>
        items.filter(({ id, desktopRemoteId }) => !deletedIds.has(id) && !deletedIds.has(desktopRemoteId ?? '')),
      );
      refresh();
    }, unmount.signal);
    const stopWatchingSignOut = onUserSignOut(() => {
      run.abort();
      change(() => []);
    });
    return () => {
      unmount.abort();
      run.abort();
      cancelRefresh();
      stopWatchingSignOut();
    };
  }, [userId, hasCloudSubscription]);

  /** Moves the image to the front at once; the store and the cloud are updated afterwards. */
  const markAsUsed = (used: RecentMaterialItem) => {
    const lastUsedAt = Date.now();
    const isUsed = ({ id, imageUrl }: RecentMaterialItem) => id === used.id || imageUrl === used.imageUrl;
    change((items) => items.map((item) => (isUsed(item) ? { ...item, lastUsedAt } : item)));
    void markRecentMaterialUsed(used);
  };

  return { items: state.items, isLoading: state.isLoading && state.items.length === 0, markAsUsed };
}
