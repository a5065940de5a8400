/**
 * Focuses the element if nothing has the focus because the element that had it was disabled or removed. Does nothing
 * while the user has selected text or focused something else.
 */
export function focusIfNothingFocused(element: HTMLElement | null): void {
  const { activeElement, body } = document;
  const isFree = !activeElement || activeElement === body || activeElement.matches(':disabled');
  if (isFree && getSelection()?.isCollapsed !== false) element?.focus({ preventScroll: true });
}
