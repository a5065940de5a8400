import { getKeyName } from '@/desktop/bridge/client.page';

/** What a key asks of a history while Ctrl or Command is held. */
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
