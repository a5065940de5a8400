import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { EditorErrorBoundary } from './EditorErrorBoundary';
import type { WorkspaceMode } from './EditorModeSwitcher';
import type { Workspaces } from './use-workspace-mode';

export interface PaneProps {
  readonly name: WorkspaceMode;
  readonly workspaces: Workspaces;
  readonly children: ReactNode;
}

/** A workspace, which is mounted on the first visit and only hidden after that. */
export function Pane({ name, workspaces: { mode, isVisited }, children }: PaneProps) {
  const pane = useRef<HTMLDivElement>(null);
  const isHidden = name !== mode;
  useLayoutEffect(() => {
    if (!isHidden && pane.current) finishOpeningAnimations(pane.current);
  }, [isHidden]);
  return (
    <div ref={pane} data-workspace-pane={name} hidden={isHidden} className="flex min-w-0 flex-1">
      {isVisited[name] && <EditorErrorBoundary>{children}</EditorErrorBoundary>}
    </div>
  );
}

/** Ends opening animations, which would otherwise replay whenever the pane is shown again. */
function finishOpeningAnimations(pane: HTMLElement): void {
  for (const animation of pane.getAnimations({ subtree: true })) {
    if (animation.effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY) animation.finish();
  }
}
