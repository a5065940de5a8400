const ONE_LINE = new Set(['text', 'search', 'number']);

/**
 * Browsers have one undo history for all fields: once a field's own steps are undone, the next step would change
 * another field, even behind a dialog. Such steps are refused here. Because a refused step blocks the history,
 * single-line fields also drop their steps when they lose the focus. Call this once. Returns a function that removes
 * the listeners.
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
