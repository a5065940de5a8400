import { useEffect, useMemo, useRef, useState } from 'react';
import { readIconSetCrops, type SetPart } from '@/client/iconset/read-crops';
import type { IconSetWorkspaceMemory } from '@/client/iconset/workspace-memory';
import { useStableCallback } from '@/components/ui';
import { toUserNamespace } from '@/desktop/shared/status';
import {
  applyIconSetEdits,
  type IconSetCell,
  type IconSetCrop,
  type IconSetCropSheet,
  type UnreadableIcon,
} from '@/lib/icon-set/crops';

export interface SetIconsOptions {
  readonly sheets: readonly IconSetCropSheet[];
  readonly userId: string | null;
  readonly memory?: IconSetWorkspaceMemory;
  /** Called with all loaded icons whenever some have arrived. */
  readonly onLoad: (icons: readonly IconSetCrop[]) => void;
  readonly onFailure: (failure: unknown) => void;
}

export interface SetIcons {
  /** The icons with their current names, without deleted ones. */
  readonly icons: readonly IconSetCrop[];
  /** The icons whose latest image is unavailable. */
  readonly unreadableIcons: readonly UnreadableIcon[];
  readonly hasLoaded: boolean;
  /** Sheets whose icons haven't been loaded yet. */
  readonly arrivingSheets: readonly IconSetCropSheet[];
  /** Places of the icons that the last load has added to existing ones. */
  readonly newIcons: ReadonlySet<number>;
  /** Set during the first load and during retries. */
  readonly isSplitting: boolean;
  readonly retry: () => void;
  /** Adds traced outlines to the icons that still have the image they were traced from. */
  readonly addOutlines: (traced: readonly IconSetCrop[]) => void;
}

const describePlace = ({ sourceId, sourceIndex }: IconSetCell) => `${sourceId}:${sourceIndex}`;

/** Loads the individual icons of a set. Existing icons remain visible while new sheets are loading. */
export function useSetIcons({ sheets, userId, memory, onLoad, onFailure }: SetIconsOptions): SetIcons {
  const [crops, setCrops] = useState<readonly IconSetCrop[] | null>(null);
  const [unreadable, setUnreadable] = useState<readonly UnreadableIcon[]>([]);
  const [loadedSheets, setLoadedSheets] = useState<ReadonlySet<string>>(new Set());
  const [newIcons, setNewIcons] = useState<ReadonlySet<number>>(new Set());
  const [outlines, setOutlines] = useState<ReadonlyMap<Blob, string>>(new Map());
  const [isSplitting, setIsSplitting] = useState(true);
  const [attempt, setAttempt] = useState(0);

  /** Calls the latest `onLoad`, so that icons that were selected while loading stay selected. */
  const reportLoaded = useStableCallback(onLoad);
  const load = useStableCallback(async (signal: AbortSignal) => {
    const wanted = sheets;
    const show = ({ icons: read, unreadable: missing, pending }: SetPart) => {
      const open = [...pending, ...missing.filter(({ canReload, hasOlderImage }) => canReload && !hasOlderImage)];
      const places = new Set(open.map(describePlace));
      // Icons that failed to load, or are still loading, keep their previous image.
      const kept = crops?.filter((crop) => places.has(describePlace(crop))) ?? [];
      const loaded = kept.length > 0 ? [...read, ...kept].sort((a, b) => a.index - b.index) : read;
      setUnreadable(
        missing.map((icon) =>
          kept.some(({ index }) => index === icon.index) ? { ...icon, hasOlderImage: true } : icon,
        ),
      );
      const known = crops && new Set(crops.map(({ index }) => index));
      setNewIcons(new Set(known ? loaded.flatMap(({ index }) => (known.has(index) ? [] : index)) : []));
      setCrops(loaded);
      const openSheets = new Set(
        [...pending, ...missing.filter(({ canReload }) => canReload)].map((icon) => icon.sourceId),
      );
      setLoadedSheets(new Set(wanted.flatMap(({ id }) => (openSheets.has(id) ? [] : id))));
      reportLoaded(loaded);
    };
    try {
      let unreadable: readonly UnreadableIcon[] = [];
      const icons = await readIconSetCrops(wanted, signal, {
        memory,
        expectedNamespace: toUserNamespace(userId),
        onUnreadable: (missing) => {
          unreadable = missing;
        },
        onPart: (part) => part.icons.length > 0 && show(part),
      });
      if (!signal.aborted) show({ icons, unreadable, pending: [] });
    } catch (failure) {
      if (!signal.aborted) onFailure(failure);
    } finally {
      if (!signal.aborted) setIsSplitting(false);
    }
  });
  // Renamed and deleted icons need no new load because their images stay the same.
  const identity = JSON.stringify(
    sheets.map(({ url, generationMeta: { iconSet } }) => [url, iconSet.icons, iconSet.appearance]),
  );
  useEffect(() => {
    const loading = new AbortController();
    void load(loading.signal);
    return () => loading.abort();
  }, [identity, attempt]);

  const icons = useMemo(
    () =>
      applyIconSetEdits(crops ?? [], sheets).map((icon) => {
        const svg = icon.svg ?? outlines.get(icon.png);
        return svg === undefined ? icon : { ...icon, svg };
      }),
    [crops, sheets, outlines],
  );
  const unreadableIcons = useMemo(() => applyIconSetEdits(unreadable, sheets), [unreadable, sheets]);
  const arrivingSheets = useMemo(() => sheets.filter(({ id }) => !loadedSheets.has(id)), [sheets, loadedSheets]);
  return {
    icons,
    unreadableIcons,
    hasLoaded: crops !== null,
    arrivingSheets,
    newIcons,
    isSplitting,
    retry: () => {
      setIsSplitting(true);
      setUnreadable([]);
      setAttempt(attempt + 1);
    },
    addOutlines: (traced) => setOutlines(new Map(traced.flatMap(({ png, svg }) => (svg ? [[png, svg] as const] : [])))),
  };
}

export interface SetTask {
  readonly kind: 'vector' | 'export';
  readonly done: number;
  /** The number of icons. */
  readonly total: number;
}

export type SetTaskWork = (signal: AbortSignal, onProgress: (done: number) => void) => Promise<void>;

/** Runs tracing and exports, one at a time. Unmounting aborts them, new sheets don't. */
export function useSetTask(onFailure: (failure: unknown) => void) {
  const [task, setTask] = useState<SetTask | null>(null);
  const isRunning = useRef(false);
  const lifetime = useRef(new AbortController());
  useEffect(() => {
    lifetime.current = new AbortController();
    return () => lifetime.current.abort();
  }, []);
  const runTask = async (kind: SetTask['kind'], total: number, work: SetTaskWork) => {
    if (isRunning.current || total === 0) return;
    isRunning.current = true;
    // When one icon fails, the work on the others is aborted with the task, and its progress ignored.
    const own = new AbortController();
    const signal = AbortSignal.any([lifetime.current.signal, own.signal]);
    setTask({ kind, done: 0, total });
    try {
      await work(signal, (done) => !signal.aborted && setTask({ kind, done, total }));
    } catch (failure) {
      if (!signal.aborted) onFailure(failure);
    } finally {
      own.abort();
      isRunning.current = false;
      setTask(null);
    }
  };
  return { task, runTask };
}
