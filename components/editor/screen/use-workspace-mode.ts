/** The current workspace, which is also in the page's URL, so that the browser's back button works. */
import { useCallback, useEffect, useLayoutEffect, useState } from 'react';
import { OPEN_ICONSET_EVENT } from '@/components/iconset';
import { useLanguage } from '@/i18n';
import { useUiStore } from '@/stores/ui';
import type { EditorMode, WorkspaceMode } from './EditorModeSwitcher';
import { openAgentPage } from './open-agent-page';

export interface Workspaces {
  readonly mode: WorkspaceMode;
  readonly changeMode: (mode: EditorMode) => void;
  /** Each workspace is built on the first visit and keeps its state from then on. */
  readonly isVisited: Readonly<Record<WorkspaceMode, boolean>>;
}

export function useWorkspaceMode(initialMode: WorkspaceMode): Workspaces {
  const language = useLanguage();
  const [mode, setMode] = useState(initialMode);
  const [isVisited, setIsVisited] = useState({
    'app-icon': initialMode === 'app-icon',
    iconset: initialMode === 'iconset',
  });
  if (!isVisited[mode]) setIsVisited({ ...isVisited, [mode]: true });

  useLayoutEffect(() => {
    const updateMode = () => setMode(readMode());
    updateMode();
    window.addEventListener('popstate', updateMode);
    return () => window.removeEventListener('popstate', updateMode);
  }, []);

  useEffect(() => {
    const open = ({ detail: { materialId } }: WindowEventMap[typeof OPEN_ICONSET_EVENT]) => {
      setMode('iconset');
      history.replaceState(history.state, '', toUrl('iconset', materialId));
    };
    window.addEventListener(OPEN_ICONSET_EVENT, open);
    return () => window.removeEventListener(OPEN_ICONSET_EVENT, open);
  }, []);

  const changeMode = useCallback(
    (next: EditorMode) => {
      if (next === 'agent') return void openAgentPage(mode, language);
      setMode(next);
      useUiStore.getState().closeAllDialogs();
      history.pushState(null, '', toUrl(next));
    },
    [mode, language],
  );

  return { mode, changeMode, isVisited };
}

function readMode(): WorkspaceMode {
  return new URLSearchParams(location.search).get('workspace') === 'iconset' ? 'iconset' : 'app-icon';
}

function toUrl(mode: WorkspaceMode, iconSetId?: string): URL {
  const url = new URL(location.href);
  if (mode === 'iconset') url.searchParams.set('workspace', mode);
  else url.searchParams.delete('workspace');
  if (iconSetId) url.searchParams.set('iconset', iconSetId);
  return url;
}
