/** The root of a drawing of our own making. */
export const readSvg = (svg: string): Element => new DOMParser().parseFromString(svg, 'image/svg+xml').documentElement;

export const writeSvg = (root: Element): string => new XMLSerializer().serializeToString(root);

/** The drawing as it is shown without other instructions. */
export function resizeSvg(svg: string, side: number): string {
  const root = readSvg(svg);
  root.setAttribute('width', String(side));
  root.setAttribute('height', String(side));
  return writeSvg(root);
}
