import type { AgentWorkspace } from '@/lib/agent/records';

export interface EditorPlace {
  readonly workspace?: AgentWorkspace;
  /** The set to show. */
  readonly iconset?: string;
  /** One of the account's dialogs, which the editor has. */
  readonly dialog?: string;
}

/** The editor is another document. */
export function openEditor({ workspace, iconset, dialog }: EditorPlace): void {
  const params = new URLSearchParams();
  if (workspace === 'iconset') params.set('workspace', workspace);
  if (iconset) params.set('iconset', iconset);
  if (dialog) params.set('dialog', dialog);
  location.assign(params.size > 0 ? `/?${params}` : '/');
}
