/**
 * Gives the element the focus when nobody has it: what had it was locked or has gone. Whoever marks a text, or works
 * elsewhere, isn't disturbed.
 */
export function takeFreeFocus(element: HTMLElement | null): void {
  const { activeElement, body } = document;
  const isFree = !activeElement || activeElement === body || activeElement.matches(':disabled');
  if (isFree && getSelection()?.isCollapsed !== false) element?.focus({ preventScroll: true });
}
