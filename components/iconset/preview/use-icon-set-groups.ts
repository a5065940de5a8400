import { useEffect, useMemo, useState } from 'react';
import {
  getIconSetGroupsKey,
  ICONSET_GROUPS_EVENT,
  readIconSetGroups,
  writeIconSetGroups,
} from '@/client/iconset/icon-set-groups';
import { useStableCallback } from '@/components/ui';
import type { IconSetGroup } from '@/lib/icon-set/groups';

export interface IconSetGroupsState {
  readonly groups: readonly IconSetGroup[];
  readonly changeGroups: (groups: readonly IconSetGroup[]) => void;
  readonly hasSaveFailed: boolean;
}

/** The groups of a set, in sync with its other views. `names` includes icons that are still being generated. */
export function useIconSetGroups(
  userId: string | null,
  collectionId: string,
  names: readonly string[],
): IconSetGroupsState {
  const key = getIconSetGroupsKey(userId, collectionId);
  const identity = JSON.stringify(names);
  const [hasSaveFailed, setHasSaveFailed] = useState(false);
  const [version, setVersion] = useState(0);
  const stored = useMemo(() => readIconSetGroups(key, names), [key, identity, version]);
  /** Changes that couldn't be stored. */
  const [unsaved, setUnsaved] = useState<readonly IconSetGroup[] | null>(null);

  useEffect(() => {
    const reload = () => {
      setVersion((last) => last + 1);
      setUnsaved(null);
    };
    const handleGroupsEvent = ({ detail }: CustomEvent<{ readonly key: string }>) => detail.key === key && reload();
    const handleStorageEvent = (event: StorageEvent) => event.key === key && reload();
    window.addEventListener(ICONSET_GROUPS_EVENT, handleGroupsEvent);
    window.addEventListener('storage', handleStorageEvent);
    return () => {
      window.removeEventListener(ICONSET_GROUPS_EVENT, handleGroupsEvent);
      window.removeEventListener('storage', handleStorageEvent);
    };
  }, [key]);

  const changeGroups = useStableCallback((groups: readonly IconSetGroup[]) => {
    try {
      writeIconSetGroups(key, names, groups);
      setHasSaveFailed(false);
    } catch (error) {
      console.warn('[IconSet] Failed to save the groups:', error);
      setUnsaved(groups);
      setHasSaveFailed(true);
    }
  });
  return { groups: unsaved ?? stored, changeGroups, hasSaveFailed };
}
