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
  const materialTexts = useMaterialTexts();
  const { untitled } = t.history.card;
  const { aiGenerated, title } = t.history.cloudCard;
  const [scope] = useState<AccountScope>(captureAccount);
  const [lists, setLists] = useState(EMPTY);
  const [loading, setLoading] = useState<Loading>('loading');
  const [restoringId, setRestoringId] = useState<HistoryListItem['id'] | null>(null);
  const requestedId = useRef<HistoryListItem['id']>(null);
  const isOpen = useRef(true);
  const showError = (description: string) => toast({ title: t.common.error, description, variant: 'destructive' });

  const load = async () => {
    setLoading('loading');
    const isCurrent = () => isOpen.current && scope.isCurrent();
    const addList = async (list: Promise<Partial<Lists>>, failure: string) => {
      try {
        const loaded = await list;
        if (isCurrent()) setLists((known) => ({ ...known, ...loaded }));
        return true;
      } catch (error) {
        if (isCurrent()) console.error(failure, error);
        return false;
      }
    };
    const results = await Promise.all([
      addList(
        loadLocalHistory(scope).then((local) => ({ local })),
        'Failed to load local history:',
      ),
      addList(
        loadCloudHistory(scope).then((cloud) => ({ cloud })),
        'Failed to load cloud history:',
      ),
    ]);
    // A failure is only shown while the list is empty: the source that failed may have exports.
    if (isCurrent()) setLoading(results.includes(false) ? 'failed' : 'done');
  };

  const start = useEffectEvent(load);
  useEffect(() => {
    isOpen.current = true;
    void start();
    const unsubscribe = onUserSignOut(() => setLists(EMPTY));
    return () => {
      isOpen.current = false;
      unsubscribe();
    };
  }, []);

  const items = useMemo(
    () => mergeHistoryLists(lists.local, lists.cloud, { untitled, aiGenerated, cloudEntry: title }),
    [lists, untitled, aiGenerated, title],
  );

  const clearable = items.filter((item) => isClearable(item, scope));

  /** Removes deleted exports from the list. Those that couldn't be deleted stay. */
  const remove = async (chosen: readonly HistoryListItem[], deleteItems: typeof clearAllHistoryItems) => {
    const deleted = await deleteItems(chosen, scope);
    const localIds = new Set(deleted.map(({ localEntry }) => localEntry && getLocalId(localEntry)));
    const cloudIds = new Set(deleted.map(({ cloudEntry }) => cloudEntry?.id));
    setLists(({ local, cloud }) => ({
      local: local.filter((record) => !localIds.has(getLocalId(record))),
      cloud: cloud.filter(({ id }) => !cloudIds.has(id)),
    }));
    if (deleted.length === chosen.length) return;
    showError(materialTexts.deleteFailed);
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
      requestedId.current = id;
      setRestoringId(id);
      try {
        const record = await restoreHistoryItem(item, scope);
        // The editor stays as it is if the list was closed or another row selected in the meantime.
        if (isOpen.current && scope.isCurrent() && requestedId.current === id) onRestore(record);
      } catch (error) {
        console.error('Failed to restore cloud history:', error);
        if (isOpen.current) showError(t.history.cloudCard.cannotRestore);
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
