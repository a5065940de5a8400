const TEXT_FIELDS = 'input, textarea, select, [contenteditable="true"], [role="textbox"]';

/** Whether keys, pastes and drops on the target belong to a text that the user is writing. */
export function isEditableText(target: EventTarget | null): boolean {
  return target instanceof HTMLElement && (target.isContentEditable || target.closest(TEXT_FIELDS) !== null);
}
