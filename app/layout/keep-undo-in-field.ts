const ONE_LINE = new Set(['text', 'search', 'number']);

/**
 * The page engine has one list of what was typed, for all fields: when that of a prompt is undone, the next step would
 * change a field that nobody looks at, even behind a dialog. Refusing it blocks the list, so what holds one line takes
 * its steps along when it is left. Call it once; it gives what ends it.
 */
export function keepUndoInField(): () => void {
  const refuse = (event: InputEvent) => {
    if (event.inputType.startsWith('history') && event.target !== document.activeElement) event.preventDefault();
  };
  const leave = ({ target }: FocusEvent) => {
    const isWindowLeft = target === document.activeElement;
    if (target instanceof HTMLInputElement && ONE_LINE.has(target.type) && !isWindowLeft) dropUndoSteps(target);
  };
  document.addEventListener('beforeinput', refuse);
  document.addEventListener('focusout', leave);
  return () => {
    document.removeEventListener('beforeinput', refuse);
    document.removeEventListener('focusout', leave);
  };
}

function dropUndoSteps(field: HTMLInputElement): void {
  const { type } = field;
  field.type = type === 'search' ? 'text' : 'search';
  field.type = type;
}
