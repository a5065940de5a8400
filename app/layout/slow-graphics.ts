/** What stands in for a graphics card: without a caveat in some browsers. */
const SOFTWARE = /swiftshader|llvmpipe|software/i;

/** Tells the style sheets when there is no graphics card. They then leave out what only it draws in time. */
export function markSlowGraphics(): void {
  const context = document.createElement('canvas').getContext('webgl', { failIfMajorPerformanceCaveat: true });
  const info = context?.getExtension('WEBGL_debug_renderer_info');
  const renderer = info ? String(context?.getParameter(info.UNMASKED_RENDERER_WEBGL)) : '';
  document.documentElement.toggleAttribute('data-slow-graphics', !context || SOFTWARE.test(renderer));
  context?.getExtension('WEBGL_lose_context')?.loseContext();
}
