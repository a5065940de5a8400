import { type PointerEvent, type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { usePointerDrag, useWindowHeight } from '@/components/ui';
import { useGeneratorStore } from '@/stores/generator';
import {
  COLLAPSED_DOCK_HEIGHT,
  clampDockHeight,
  fitDockHeight,
  MIN_DOCK_HEIGHT,
  SHORT_WINDOW_HEIGHT,
} from './dock-layout';

/** The duration of the animation when the dock is collapsed or expanded. */
const TOGGLE_MS = 300;

/** Manages the dock's height, and reports it to the editor above. */
export function useDockHeight(dock: RefObject<HTMLElement | null>, onHeightChange: (pixels: number) => void) {
  const panelHeight = useGeneratorStore((state) => state.panelHeight);
  const isCollapsed = useGeneratorStore((state) => state.isCollapsed);
  const windowHeight = useWindowHeight();
  const [isDragging, setIsDragging] = useState(false);
  const followPointer = usePointerDrag();
  const toggleTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useSmallStartInShortWindow();

  const report = useEffectEvent((height: number) => {
    const isHidden = height === 0;
    if (!isHidden && toggleTimer.current === undefined) onHeightChange(height);
  });
  useEffect(() => {
    if (!dock.current) return;
    const observer = new ResizeObserver(([entry]) => {
      if (entry) report(entry.borderBoxSize[0]?.blockSize ?? entry.contentRect.height);
    });
    observer.observe(dock.current);
    return () => {
      observer.disconnect();
      clearTimeout(toggleTimer.current);
      toggleTimer.current = undefined;
    };
  }, [dock]);

  const toggle = () => {
    const { setPanelHeight, toggleCollapse } = useGeneratorStore.getState();
    const chosenHeight = clampDockHeight(panelHeight);
    // Reports the final height at once. Heights measured during the animation would move the editor back.
    onHeightChange(isCollapsed ? fitDockHeight(chosenHeight, windowHeight) : COLLAPSED_DOCK_HEIGHT);
    clearTimeout(toggleTimer.current);
    toggleTimer.current = setTimeout(() => {
      toggleTimer.current = undefined;
    }, TOGGLE_MS);
    if (isCollapsed) setPanelHeight(chosenHeight);
    toggleCollapse();
  };

  const startDrag = (press: PointerEvent) => {
    const { setPanelHeight } = useGeneratorStore.getState();
    const startHeight = dock.current?.getBoundingClientRect().height ?? panelHeight;
    setIsDragging(true);
    followPointer(
      press,
      ({ clientY }) => setPanelHeight(clampDockHeight(startHeight + press.clientY - clientY)),
      () => setIsDragging(false),
    );
  };

  const openHeight = fitDockHeight(panelHeight, windowHeight);
  const height = isCollapsed ? COLLAPSED_DOCK_HEIGHT : openHeight;
  return { height, openHeight, isCollapsed, isDragging, toggle, startDrag };
}

function useSmallStartInShortWindow() {
  useLayoutEffect(() => {
    const { panelHeight, setPanelHeight } = useGeneratorStore.getState();
    const isUntouched = panelHeight === useGeneratorStore.getInitialState().panelHeight;
    if (isUntouched && window.innerHeight < SHORT_WINDOW_HEIGHT) setPanelHeight(MIN_DOCK_HEIGHT);
  }, []);
}
