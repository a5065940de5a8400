import { useCallback, useEffect } from 'react';
import { useUiStore } from '@/stores/ui';

const NARROW = '(max-width: 1023px)';
const STORAGE_KEY = 'glimbra-sidebar-collapsed';

/** Makes the sidebar a drawer in narrow windows, as the user last left it. Returns a function that toggles it. */
export function useSidebarDrawer(): () => void {
  useEffect(() => {
    const query = matchMedia(NARROW);
    const update = () => {
      const { setIsSmallScreen, setSidebarCollapsed } = useUiStore.getState();
      setIsSmallScreen(query.matches);
      setSidebarCollapsed(query.matches && readWasCollapsed());
    };
    update();
    query.addEventListener('change', update);
    return () => query.removeEventListener('change', update);
  }, []);

  return useCallback(() => {
    const { toggleSidebar } = useUiStore.getState();
    toggleSidebar();
    const { isSmallScreen, isSidebarCollapsed } = useUiStore.getState();
    if (isSmallScreen) remember(isSidebarCollapsed);
  }, []);
}

function readWasCollapsed(): boolean {
  try {
    return localStorage.getItem(STORAGE_KEY) !== 'false';
  } catch {
    return true;
  }
}

function remember(isCollapsed: boolean): void {
  try {
    localStorage.setItem(STORAGE_KEY, String(isCollapsed));
  } catch (error) {
    console.warn('Failed to save the state of the sidebar:', error);
  }
}
