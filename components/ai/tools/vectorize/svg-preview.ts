import DOMPurify from 'dompurify';

const TAGS = [
  'svg',
  'path',
  'g',
  'defs',
  'clipPath',
  'mask',
  'pattern',
  'linearGradient',
  'radialGradient',
  'stop',
  'use',
  'symbol',
  'image',
];
const ATTRIBUTES = [
  'viewBox',
  'xmlns',
  'fill',
  'stroke',
  'stroke-width',
  'd',
  'transform',
  'opacity',
  'fill-opacity',
  'stroke-opacity',
  'clip-path',
  'mask',
  'filter',
  'gradientUnits',
  'gradientTransform',
  'offset',
  'stop-color',
  'stop-opacity',
  'xlink:href',
  'href',
  'preserveAspectRatio',
];

/** An SVG that takes the size of its place, and holds nothing but a drawing. Show it as an image, not in the page. */
export function prepareSvgForPreview(svg: string): string {
  return sanitizeVectorizeSvg(svg.replace(/<svg\b[^>]*>/, freeSize));
}

function freeSize(root: string): string {
  const [width, height] = ['width', 'height'].map(
    (name) => new RegExp(`\\s${name}="([\\d.]+)(?:px)?"`).exec(root)?.[1],
  );
  const free = root.replace(/\swidth="[^"]*"/, '').replace(/\sheight="[^"]*"/, '');
  return /\sviewBox=/.test(root) || !width || !height
    ? free
    : free.replace('<svg', `<svg viewBox="0 0 ${width} ${height}"`);
}

export function sanitizeVectorizeSvg(svg: string): string {
  const drawing = DOMPurify.sanitize(svg, {
    USE_PROFILES: { svg: true, svgFilters: true },
    ADD_TAGS: TAGS,
    ADD_ATTR: ATTRIBUTES,
    RETURN_DOM_FRAGMENT: true,
  })?.querySelector('svg');
  // Images are read as XML, which names each name space.
  return drawing ? new XMLSerializer().serializeToString(drawing) : '';
}
