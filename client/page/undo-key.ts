import { getKeyName } from '@/desktop/bridge/client.page';

/** Reads the undo or redo command of a key event. Callers check that Ctrl or Command is held. */
export function readUndoKey(event: KeyboardEvent): 'undo' | 'redo' | null {
  if (event.altKey) return null;
  switch (getKeyName(event)) {
    case 'z':
      return event.shiftKey ? 'redo' : 'undo';
    case 'y':
      return 'redo';
    default:
      return null;
  }
}
