import { useEffect } from 'react';
import { useStableCallback } from '@/components/ui';

interface Undoable {
  undo(): void;
  redo(): void;
}

/** The keys for undo and redo belong to `edit` while it is active, also in text fields. */
export function useUndoKeys(edit: Undoable, isActive: boolean): void {
  const press = useStableCallback((event: KeyboardEvent) => {
    const action = getUndoAction(event);
    if (!action) return;
    event.preventDefault();
    event.stopPropagation();
    edit[action]();
  });
  useEffect(() => {
    if (!isActive) return;
    // Before any field sees the key.
    window.addEventListener('keydown', press, { capture: true });
    return () => window.removeEventListener('keydown', press, { capture: true });
  }, [press, isActive]);
}

/** What a key press asks of the history, whatever has the focus. */
function getUndoAction({ key, ctrlKey, metaKey, shiftKey }: KeyboardEvent): 'undo' | 'redo' | null {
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
