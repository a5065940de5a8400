/** What a key press asks of the history, whatever has the focus. */
export function getUndoAction({ key, ctrlKey, metaKey, shiftKey }: KeyboardEvent): 'undo' | 'redo' | null {
  if (!(isMac() ? metaKey : ctrlKey)) return null;
  switch (key.toLowerCase()) {
    case 'z':
      return shiftKey ? 'redo' : 'undo';
    case 'y':
      return 'redo';
    default:
      return null;
  }
}

const isMac = () => /mac/i.test(navigator.platform || navigator.userAgent);
