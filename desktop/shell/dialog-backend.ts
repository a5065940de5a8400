// The common interface of the programs that show dialogs. `dialogs.ts` fills in all defaults and picks a backend.
import type { FileFilter, MessageOptions } from './types';

export interface FileDialog {
  readonly kind: 'open' | 'save' | 'folder';
  readonly title: string;
  readonly buttonLabel?: string;
  /** An existing folder to start in. */
  readonly folder: string;
  /** The name to save under; empty for none. */
  readonly fileName: string;
  readonly filters: readonly FileFilter[];
  readonly multiple: boolean;
  /** The window system's id of the window that the dialog belongs to. */
  readonly parent: number | null;
  /** Closes the dialog. */
  readonly signal: AbortSignal;
}

export interface MessageDialog {
  readonly type: MessageOptions['type'];
  readonly title: string;
  readonly message: string;
  readonly detail: string;
  /** At least one. */
  readonly buttons: readonly string[];
  readonly defaultButton: number;
  /** The result when the dialog is closed without a choice. */
  readonly cancelButton: number;
  readonly signal: AbortSignal | undefined;
  readonly parent: number | null;
}

/** Both methods resolve to null when the backend can't show the dialog here. The next backend is then used. */
export interface DialogBackend {
  /** Resolves to absolute paths, or to an empty list when the user cancels. */
  chooseFiles(dialog: FileDialog): Promise<readonly string[] | null>;
  /** Resolves to the index of the chosen button. */
  showMessage(dialog: MessageDialog): Promise<number | null>;
}

/** Returns the patterns of a filter in lower and upper case because file dialogs on Linux are case-sensitive. */
export function filterPatterns({ extensions }: FileFilter): readonly string[] {
  return extensions.flatMap((extension) => {
    if (extension === '*') return ['*'];
    return [...new Set([extension.toLowerCase(), extension.toUpperCase()])].map((name) => `*.${name}`);
  });
}
