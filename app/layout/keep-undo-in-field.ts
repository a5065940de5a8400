/**
 * The page engine has one list of what was typed, for all fields: when that of a prompt is undone, the next step would
 * change a field that nobody looks at, even behind a dialog. Call it once; it gives what ends it.
 */
export function keepUndoInField(): () => void {
  const refuse = (event: InputEvent) => {
    if (event.inputType.startsWith('history') && event.target !== document.activeElement) event.preventDefault();
  };
  document.addEventListener('beforeinput', refuse);
  return () => document.removeEventListener('beforeinput', refuse);
}
