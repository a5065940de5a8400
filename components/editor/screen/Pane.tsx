import type { ReactNode } from 'react';
import { EditorErrorBoundary } from './EditorErrorBoundary';
import type { WorkspaceMode } from './EditorModeSwitcher';
import type { Workspaces } from './use-workspace-mode';

export interface PaneProps {
  readonly name: WorkspaceMode;
  readonly workspaces: Workspaces;
  readonly children: ReactNode;
}

/** One of the workspaces. It is built on the first visit and only hidden after that. */
export function Pane({ name, workspaces: { mode, isVisited }, children }: PaneProps) {
  return (
    <div data-workspace-pane={name} hidden={name !== mode} className="flex min-w-0 flex-1">
      {isVisited[name] && <EditorErrorBoundary>{children}</EditorErrorBoundary>}
    </div>
  );
}
