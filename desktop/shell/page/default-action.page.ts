/**
 * Keeps the engine from doing what it does by default, without the page noticing: its own listeners run as ever.
 * Unless one of them refuses the default action too, `instead` runs afterwards.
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
