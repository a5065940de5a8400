const TEXT_FIELDS = 'input, textarea, select, [contenteditable="true"], [role="textbox"]';

/** True where keys, pasted and dropped things belong to a text that the user is writing. */
export function isEditableText(target: EventTarget | null): boolean {
  return target instanceof HTMLElement && (target.isContentEditable || target.closest(TEXT_FIELDS) !== null);
}
