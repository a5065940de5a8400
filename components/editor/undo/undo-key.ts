import { isEditableText } from '../editable-text';

export type UndoAction = 'undo' | 'redo';

type KeyPress = Pick<
  KeyboardEvent,
  'key' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey' | 'defaultPrevented' | 'target'
>;

/** What a key press asks of the editor's history; in a text field it asks the field. */
export function getUndoAction(press: KeyPress): UndoAction | null {
  const { key, ctrlKey, metaKey, altKey, shiftKey, defaultPrevented, target } = press;
  if (defaultPrevented || altKey || !(ctrlKey || metaKey) || isEditableText(target)) return null;
  switch (key.toLowerCase()) {
    case 'z':
      return shiftKey ? 'redo' : 'undo';
    case 'y':
      return 'redo';
    default:
      return null;
  }
}
