import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { AI_RESULTS_UPDATED_EVENT } from '@/client/ai/result-events';
import { OPEN_ICONSET_EVENT } from '@/client/iconset/iconset-events';
import type { IconSetGeneration } from '@/client/iconset/use-icon-set-generation-runner';
import { dropDeletedSheets, loadIconSetLibrary } from '@/client/iconset/workspace/load-library';
import { getShownSetKey, openRequestedSet, showSelectedSet } from '@/client/iconset/workspace/open-set';
import { followQueuedSheet, loadIconSetBalance, loadIconSetModels } from '@/client/iconset/workspace/queue-replies';
import {
  createWorkspaceSession,
  openWorkspaceSession,
  type WorkspaceSession,
} from '@/client/iconset/workspace/session';
import { onMaterialsDeleted, RECENT_MATERIALS_UPDATE_EVENT } from '@/client/materials/material-events';

const POLL_MS = 6000;
/** Events after which the sheets on this device may have changed. */
const UPDATE_EVENTS = ['focus', RECENT_MATERIALS_UPDATE_EVENT, AI_RESULTS_UPDATED_EVENT];

/** The state of one user's workspace, kept up to date while the workspace is shown. */
export function useWorkspaceSession(
  userId: string | null,
  isActive: boolean,
  { lastQueued }: IconSetGeneration,
): WorkspaceSession {
  const [session] = useState(() => createWorkspaceSession(userId));
  useEffect(() => {
    const close = openWorkspaceSession(session);
    void loadIconSetBalance(session);
    void loadIconSetLibrary(session, { reset: true });
    void loadIconSetModels(session);
    return close;
  }, [session]);
  useLibraryUpdates(session, isActive);
  useOpenRequests(session);

  const shownSetKey = useStore(session.store, getShownSetKey);
  useEffect(() => {
    if (!shownSetKey) return;
    const controller = new AbortController();
    void showSelectedSet(session, AbortSignal.any([controller.signal, session.lifetime.signal]));
    return () => controller.abort();
  }, [session, shownSetKey]);

  useEffect(() => {
    if (lastQueued) followQueuedSheet(session, lastQueued);
  }, [session, lastQueued]);
  return session;
}

function useLibraryUpdates(session: WorkspaceSession, isActive: boolean): void {
  useEffect(() => {
    if (!isActive) return;
    const timer = setInterval(() => {
      if (!document.hidden) void loadIconSetLibrary(session);
    }, POLL_MS);
    const refresh = () => void loadIconSetLibrary(session, { refreshLocal: true });
    for (const name of UPDATE_EVENTS) window.addEventListener(name, refresh);
    return () => {
      clearInterval(timer);
      for (const name of UPDATE_EVENTS) window.removeEventListener(name, refresh);
    };
  }, [session, isActive]);

  useEffect(() => {
    const end = new AbortController();
    onMaterialsDeleted((deletedIds) => {
      dropDeletedSheets(session, deletedIds);
      void loadIconSetLibrary(session);
    }, end.signal);
    return () => end.abort();
  }, [session]);
}

/** Opens sets that tools and other panels request by material id, or that the page's URL names at the start. */
function useOpenRequests(session: WorkspaceSession): void {
  useEffect(() => {
    let newest = new AbortController();
    const open = (materialId: string | null) => {
      if (!materialId) return;
      newest.abort();
      newest = new AbortController();
      void openRequestedSet(session, materialId, newest.signal);
    };
    const handleOpenEvent = ({ detail }: WindowEventMap[typeof OPEN_ICONSET_EVENT]) => open(detail.materialId);
    open(new URLSearchParams(location.search).get('iconset'));
    window.addEventListener(OPEN_ICONSET_EVENT, handleOpenEvent);
    return () => {
      newest.abort();
      window.removeEventListener(OPEN_ICONSET_EVENT, handleOpenEvent);
    };
  }, [session]);
}
