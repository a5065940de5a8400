import type { Dialogs } from './types.ts';

export function createDialogs(): Dialogs {
  const unavailable = async () => {
    throw new Error('This system has no program that shows dialogs.');
  };
  return { openFiles: unavailable, saveFile: unavailable, chooseFolder: unavailable, showMessage: unavailable };
}
