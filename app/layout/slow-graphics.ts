/** Software renderers. Some browsers don't report them as a performance caveat. */
const SOFTWARE = /swiftshader|llvmpipe|software/i;

/** Tells the style sheets when there is no graphics card, so that they leave out effects that would be too slow. */
export function markSlowGraphics(): void {
  const context = document.createElement('canvas').getContext('webgl', { failIfMajorPerformanceCaveat: true });
  const info = context?.getExtension('WEBGL_debug_renderer_info');
  const renderer = info ? String(context?.getParameter(info.UNMASKED_RENDERER_WEBGL)) : '';
  document.documentElement.toggleAttribute('data-slow-graphics', !context || SOFTWARE.test(renderer));
  context?.getExtension('WEBGL_lose_context')?.loseContext();
}
