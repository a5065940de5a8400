import { useEffect, useMemo, useState } from 'react';
import { OPEN_ICONSET_EVENT } from '@/client/iconset/iconset-events';
import { loadIconSetSheets } from '@/client/iconset/load-sheets';
import {
  getIconSetCollectionId,
  groupIconSetSheets,
  type IconSetCollection,
  type IconSetSheet,
  isBaseSheet,
} from '@/client/iconset/sheets';
import { findIconSetSheet } from '@/client/iconset/tools/find-sheet';
import { buildIconSetSpecFromSheets } from '@/client/iconset/tools/set-spec';
import { MATERIAL_DELETED_EVENT } from '@/client/materials/material-events';
import type { IconSetSpec } from '@/lib/icon-set/icon-set-spec';
import { useAgentStore } from '@/stores/agent';
import { listConversationSheets, withoutImage } from './conversation-sets';
import { useMaterialsPolling } from './use-materials-polling';

export interface AgentIconSets {
  readonly tabs: readonly IconSetCollection[];
  readonly selected: IconSetSheet | null;
  readonly select: (sheet: IconSetSheet | null) => void;
  readonly close: (collectionId: string) => void;
  readonly closeAll: () => void;
  /** The sheets of the selected set. Null until they are loaded. */
  readonly sheets: readonly IconSetSheet[] | null;
  readonly isLoading: boolean;
  /** Whether icons are being generated. */
  readonly isGenerating: boolean;
  readonly spec: IconSetSpec | null;
  readonly replaceSheet: (sheet: IconSetSheet) => void;
  readonly rename: (name: string) => void;
  readonly reload: () => void;
  readonly error: unknown;
  /** Sets the error of an action. Call it with null when the next action begins. */
  readonly setActionError: (error: unknown) => void;
}

const isSameSet = (a: IconSetSheet, b: IconSetSheet) => getIconSetCollectionId(a) === getIconSetCollectionId(b);

/** The icon sets that the agent has created or opened in a conversation, and the selected one. */
export function useAgentIconSets(userId: string, conversationId: string | null, isActive: boolean): AgentIconSets {
  const materialGroups = useAgentStore((state) => state.materialGroups);
  /** Sheets that a tool has opened. They may come from anywhere in the account. */
  const [opened, setOpened] = useState<readonly IconSetSheet[]>([]);
  const [closedIds, setClosedIds] = useState<ReadonlySet<string>>(new Set());
  const [chosen, setChosen] = useState<IconSetSheet | null>(null);
  const [reloadCount, setReloadCount] = useState(0);
  /**
   * The error of an action of the user or the agent. It is shown until the next action, whatever loads in the meantime.
   */
  const [actionError, setActionError] = useState<unknown>(null);
  const [pollError, setPollError] = useState<unknown>(null);
  const [loadError, setLoadError] = useState<unknown>(null);
  const reload = () => setReloadCount((count) => count + 1);

  const tabs = useMemo(() => {
    const own = listConversationSheets(materialGroups);
    const extra = opened.filter(({ id }) => !own.some((sheet) => sheet.id === id));
    return groupIconSetSheets([...own, ...extra]).filter((set) => !closedIds.has(getIconSetCollectionId(set)));
  }, [materialGroups, opened, closedIds]);
  // The tabs hold newer data of the set than the sheet that was clicked.
  const selected = tabs.find((tab) => chosen && isSameSet(tab, chosen)) ?? tabs.at(-1) ?? null;

  const isGenerating = useMaterialsPolling({
    userId,
    conversationId,
    isActive,
    onChange: reload,
    onFailure: (error) => {
      setPollError(error);
      if (error === null && pollError !== null) reload(); // loading the sheets may also have failed
    },
    onJob: (failure) => {
      setActionError(failure);
      if (failure) useAgentStore.getState().setWorkspace('iconset'); // where the error is shown
    },
  });
  const loaded = useSheets({
    selected,
    userId,
    isActive,
    reloadCount,
    onLoad: () => setLoadError(null),
    onFailure: setLoadError,
  });

  useEffect(() => {
    const controller = new AbortController();
    const onOpen = async ({ detail: { materialId } }: WindowEventMap[typeof OPEN_ICONSET_EVENT]) => {
      useAgentStore.getState().setWorkspace('iconset');
      if (!materialId) return;
      try {
        const sheet = await findIconSetSheet(materialId, userId, controller.signal);
        if (controller.signal.aborted) return;
        setOpened((sheets) => [...sheets.filter(({ id }) => id !== sheet.id), sheet]);
        setClosedIds((ids) => new Set([...ids].filter((id) => id !== getIconSetCollectionId(sheet))));
        setChosen(sheet);
      } catch (failure) {
        if (!controller.signal.aborted) setActionError(failure);
      }
    };
    const onDeleted = ({ detail: { id, remoteId = id } }: WindowEventMap[typeof MATERIAL_DELETED_EVENT]) => {
      const isDeleted = (sheet: IconSetSheet) => sheet.id === id || sheet.localId === id;
      setOpened((sheets) => sheets.filter((sheet) => !isDeleted(sheet)));
      setChosen((sheet) => (sheet && isDeleted(sheet) ? null : sheet));
      useAgentStore.setState((state) => ({ materialGroups: withoutImage(state.materialGroups, remoteId) }));
    };
    window.addEventListener(OPEN_ICONSET_EVENT, onOpen);
    window.addEventListener(MATERIAL_DELETED_EVENT, onDeleted);
    return () => {
      controller.abort();
      window.removeEventListener(OPEN_ICONSET_EVENT, onOpen);
      window.removeEventListener(MATERIAL_DELETED_EVENT, onDeleted);
    };
  }, [userId]);

  const spec = useMemo(() => describeSet(selected, loaded.sheets), [selected, loaded.sheets]);
  return {
    tabs,
    selected,
    select: setChosen,
    close: (id) => setClosedIds((ids) => new Set(ids).add(id)),
    closeAll: () => setClosedIds((ids) => new Set([...ids, ...tabs.map(getIconSetCollectionId)])),
    sheets: loaded.sheets,
    isLoading: loaded.isLoading,
    isGenerating,
    spec,
    replaceSheet: loaded.replaceSheet,
    rename: (displayName) => {
      if (selected) setOpened((sheets) => renameSet([...sheets, selected], selected, displayName));
      reload();
    },
    reload,
    error: actionError ?? pollError ?? loadError,
    setActionError,
  };
}

const renameSet = (sheets: readonly IconSetSheet[], set: IconSetSheet, displayName: string): readonly IconSetSheet[] =>
  [...new Map(sheets.map((sheet) => [sheet.id, sheet])).values()].map((sheet) =>
    isSameSet(sheet, set) ? { ...sheet, displayName } : sheet,
  );

/** Returns null while only replacements of single icons are loaded, because they don't describe the set. */
function describeSet(selected: IconSetSheet | null, sheets: readonly IconSetSheet[] | null): IconSetSpec | null {
  if (!selected || !sheets?.some((sheet) => isBaseSheet(sheet) && isSameSet(sheet, selected))) return null;
  return buildIconSetSpecFromSheets(selected, sheets);
}

interface SheetsOptions {
  readonly selected: IconSetSheet | null;
  readonly userId: string;
  readonly isActive: boolean;
  readonly reloadCount: number;
  readonly onLoad: () => void;
  readonly onFailure: (error: unknown) => void;
}

function useSheets({ selected, userId, isActive, reloadCount, onLoad, onFailure }: SheetsOptions) {
  const [loaded, setLoaded] = useState<{ readonly key: string; readonly sheets: readonly IconSetSheet[] } | null>(null);
  const [isLoading, setIsLoading] = useState(false);
  const key = selected && getIconSetCollectionId(selected);
  const sheets = loaded && loaded.key === key ? loaded.sheets : null;
  useEffect(() => {
    if (!isActive || !selected || key === null) return;
    const controller = new AbortController();
    const { signal } = controller;
    setIsLoading(true);
    loadIconSetSheets(selected, userId, signal)
      .then(
        (found) => {
          if (signal.aborted) return;
          setLoaded({ key, sheets: found });
          onLoad();
        },
        (error) => !signal.aborted && onFailure(error),
      )
      .finally(() => !signal.aborted && setIsLoading(false));
    return () => controller.abort();
  }, [key, userId, isActive, reloadCount]);
  const replaceSheet = (changed: IconSetSheet) =>
    setLoaded(
      (current) =>
        current && { ...current, sheets: current.sheets.map((sheet) => (sheet.id === changed.id ? changed : sheet)) },
    );
  return { sheets, isLoading, replaceSheet };
}
