import { useMaterialsStore } from '@/stores/materials';
import { onSessionUserChange } from '@/stores/session';
import { AI_RESULTS_UPDATED_EVENT } from '../../ai/result-events';
import { MATERIALS_UPDATED_EVENT, onMaterialsDeleted, RECENT_MATERIALS_UPDATE_EVENT } from '../material-events';
import { LibraryLoader, type LibraryOwner } from './library-loader';

const RELOAD_PAUSE_MS = 250;
const TYPING_PAUSE_MS = 300;

export interface OpenLibrary {
  readonly loader: LibraryLoader;
  /** Also empties the lists. */
  readonly close: () => void;
}

/** Fills the materials store, and keeps it up to date with the user's input and changes made in other panels. */
export function openLibrary(owner: LibraryOwner): OpenLibrary {
  const loader = new LibraryLoader(owner);
  const controller = new AbortController();
  const reload = debounce(RELOAD_PAUSE_MS, () => loader.loadFirstPage());
  const search = debounce(TYPING_PAUSE_MS, () => {
    const { searchQuery, setDebouncedSearchQuery } = useMaterialsStore.getState();
    setDebouncedSearchQuery(searchQuery);
  });

  const listen = { signal: controller.signal };
  for (const name of [RECENT_MATERIALS_UPDATE_EVENT, MATERIALS_UPDATED_EVENT, AI_RESULTS_UPDATED_EVENT]) {
    window.addEventListener(name, () => !loader.isAnnouncing && reload.start(), listen);
  }
  onMaterialsDeleted((ids) => {
    for (const id of ids) loader.removeDeleted(id);
    useMaterialsStore.getState().removeMaterials(ids);
  }, controller.signal);

  const stopFollowing = useMaterialsStore.subscribe((state, before) => {
    if (state.searchQuery !== before.searchQuery) search.start();
    if (state.sortOrder !== before.sortOrder) loader.changeOrder();
    const text = state.debouncedSearchQuery.trim();
    const isOtherList = state.activeTab !== before.activeTab || state.sortOrder !== before.sortOrder;
    if (text !== before.debouncedSearchQuery.trim() || (text && isOtherList)) loader.search(text);
  });

  const close = () => {
    if (controller.signal.aborted) return;
    controller.abort();
    stopFollowing();
    stopWatchingUser();
    reload.stop();
    search.stop();
    loader.close();
    useMaterialsStore.getState().resetMaterials();
  };
  // Closes at once, so that a response in flight can't show up for the next user.
  const stopWatchingUser = onSessionUserChange(close);
  loader.loadFirstPage();
  return { loader, close };
}

/** Debounces `callback`: each call of `start` restarts the pause. */
function debounce(milliseconds: number, callback: () => void) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const stop = () => clearTimeout(timer);
  const start = () => {
    stop();
    timer = setTimeout(callback, milliseconds);
  };
  return { start, stop };
}
