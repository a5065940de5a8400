/**
 * Prevents the engine's default action without the page noticing: for the page's listeners, the event isn't prevented.
 * `instead` runs after them, unless one of them prevents the default action as well.
 */
export function replaceDefault(event: Event, instead?: () => void): void {
  event.preventDefault();
  let isRefusedByPage = false;
  Object.defineProperties(event, {
    defaultPrevented: { get: () => isRefusedByPage },
    preventDefault: {
      value: () => {
        isRefusedByPage = true;
      },
    },
  });
  setTimeout(() => {
    if (!isRefusedByPage) instead?.();
  });
}
