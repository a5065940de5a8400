/** Tells the style sheets when there is no graphics card. They then leave out what only it draws in time. */
export function markSlowGraphics(): void {
  const context = document.createElement('canvas').getContext('webgl', { failIfMajorPerformanceCaveat: true });
  document.documentElement.toggleAttribute('data-slow-graphics', context === null);
  context?.getExtension('WEBGL_lose_context')?.loseContext();
}
