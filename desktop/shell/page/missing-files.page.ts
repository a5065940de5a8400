// Reloads a page whose scripts or styles failed to load, as happens when the engine's network process dies. Without
// them, the page would stay unusable or unstyled.

/** Reloads only once, because a file may be missing for good. */
export function reloadOnMissingFiles(): void {
  const onError = ({ target }: Event) => {
    const isNeeded =
      target instanceof HTMLScriptElement || (target instanceof HTMLLinkElement && target.rel === 'stylesheet');
    if (!isNeeded || document.readyState === 'complete') return; // by then, the user may have begun to work
    removeEventListener('error', onError, true);
    const [load] = performance.getEntriesByType('navigation');
    if (load instanceof PerformanceNavigationTiming && load.type !== 'reload') location.reload();
  };
  addEventListener('error', onError, true);
}
