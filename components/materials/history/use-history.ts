import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { type AccountScope, captureAccount } from '@/client/account/account-scope';
import { onUserSignOut } from '@/client/account/sign-out-event';
import type { ListedCloudHistory } from '@/client/history/cloud-history-record';
import {
  clearAllHistoryItems,
  deleteHistoryItems,
  isClearable,
  renameHistoryItem,
  restoreHistoryItem,
} from '@/client/history/history-actions';
import type { HistoryGenerationRecord } from '@/client/history/history-record';
import { type HistoryListItem, mergeHistoryLists } from '@/client/history/history-rows';
import { loadCloudHistory, loadLocalHistory } from '@/client/history/load-history';
import { useLanguage, useMaterialTexts } from '@/i18n';
import { toast } from '@/stores/toast';

interface Lists {
  readonly local: readonly HistoryGenerationRecord[];
  readonly cloud: readonly ListedCloudHistory[];
}

type Loading = 'loading' | 'failed' | 'done';

const getLocalId = ({ id, desktopId }: HistoryGenerationRecord) => desktopId ?? id;

const EMPTY: Lists = { local: [], cloud: [] };

export type History = ReturnType<typeof useHistory>;

/** The current user's exports. Local ones are shown at once, those from the cloud are added when they arrive. */
export function useHistory(onRestore: (record: HistoryGenerationRecord) => void) {
  const { t } = useLanguage();
  const words = useMaterialTexts();
  const { untitled } = t.history.card;
  const { aiGenerated, title } = t.history.cloudCard;
  const [scope] = useState<AccountScope>(captureAccount);
  const [lists, setLists] = useState(EMPTY);
  const [loading, setLoading] = useState<Loading>('loading');
  const [restoringId, setRestoringId] = useState<HistoryListItem['id'] | null>(null);
  const wantedId = useRef<HistoryListItem['id']>(null);
  const isOpen = useRef(true);
  const complain = (description: string) => toast({ title: t.common.error, description, variant: 'destructive' });

  const load = async () => {
    setLoading('loading');
    const isWanted = () => isOpen.current && scope.isCurrent();
    const take = async (list: Promise<Partial<Lists>>, failure: string) => {
      try {
        const loaded = await list;
        if (isWanted()) setLists((known) => ({ ...known, ...loaded }));
        return true;
      } catch (error) {
        if (isWanted()) console.error(failure, error);
        return false;
      }
    };
    const results = await Promise.all([
      take(
        loadLocalHistory(scope).then((local) => ({ local })),
        'Failed to load local history:',
      ),
      take(
        loadCloudHistory(scope).then((cloud) => ({ cloud })),
        'Failed to load cloud history:',
      ),
    ]);
    // A failure is only shown while the list is empty: the source that failed may have exports.
    if (isWanted()) setLoading(results.includes(false) ? 'failed' : 'done');
  };

  const start = useEffectEvent(load);
  useEffect(() => {
    isOpen.current = true;
    void start();
    const stopWatching = onUserSignOut(() => setLists(EMPTY));
    return () => {
      isOpen.current = false;
      stopWatching();
    };
  }, []);

  const items = useMemo(
    () => mergeHistoryLists(lists.local, lists.cloud, { untitled, aiGenerated, cloudEntry: title }),
    [lists, untitled, aiGenerated, title],
  );

  const clearable = items.filter((item) => isClearable(item, scope));

  /** Removes deleted exports from the list. Those that couldn't be deleted stay. */
  const remove = async (chosen: readonly HistoryListItem[], deleteThem: typeof clearAllHistoryItems) => {
    const gone = await deleteThem(chosen, scope);
    const localIds = new Set(gone.map(({ localEntry }) => localEntry && getLocalId(localEntry)));
    const cloudIds = new Set(gone.map(({ cloudEntry }) => cloudEntry?.id));
    setLists(({ local, cloud }) => ({
      local: local.filter((record) => !localIds.has(getLocalId(record))),
      cloud: cloud.filter(({ id }) => !cloudIds.has(id)),
    }));
    if (gone.length === chosen.length) return;
    complain(words.deleteFailed);
    void load();
  };

  return {
    items,
    loading,
    load,
    restoringId,
    restore: async (item: HistoryListItem) => {
      const { id, canRestore, localEntry } = item;
      if (!canRestore) return;
      if (localEntry && !localEntry.isThumbnail) return onRestore(localEntry);
      wantedId.current = id;
      setRestoringId(id);
      try {
        const record = await restoreHistoryItem(item, scope);
        // The editor stays as it is if the list was closed or another row selected in the meantime.
        if (isOpen.current && scope.isCurrent() && wantedId.current === id) onRestore(record);
      } catch (error) {
        console.error('Failed to restore cloud history:', error);
        if (isOpen.current) complain(t.history.cloudCard.cannotRestore);
      } finally {
        setRestoringId((current) => (current === id ? null : current));
      }
    },
    rename: async (item: HistoryListItem, name: string) => {
      await renameHistoryItem(item, name, scope);
      const { localEntry, cloudEntry } = item;
      setLists(({ local, cloud }) => ({
        local: local.map((record) => (record === localEntry ? { ...record, imageName: name } : record)),
        cloud: localEntry
          ? cloud
          : cloud.map((entry) => (entry === cloudEntry ? { ...entry, displayName: name } : entry)),
      }));
    },
    deleteItem: (item: HistoryListItem) => remove([item], deleteHistoryItems),
    canClear: clearable.length > 0,
    clear: () => remove(clearable, clearAllHistoryItems),
  };
}
