import { flushSync } from 'react-dom';

const TEXT_FIELDS = 'input, textarea, select, [contenteditable="true"], [role="textbox"]';

/** Whether keys, pastes and drops on the target belong to a text that the user is writing. */
export function isEditableText(target: EventTarget | null): boolean {
  return target instanceof HTMLElement && (target.isContentEditable || target.closest(TEXT_FIELDS) !== null);
}

/**
 * Applies what the user is typing, and leaves the text field, which would otherwise take the undo keys. Call this for
 * presses that don't move the focus.
 */
export function endTyping(): void {
  const { activeElement } = document;
  // Rendered at once, so that the typed value is a step of its own in the undo history.
  if (activeElement instanceof HTMLElement && isEditableText(activeElement)) flushSync(() => activeElement.blur());
}
