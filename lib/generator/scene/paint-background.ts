// Paints the CSS backgrounds that occur in scenes on canvases: plain colours, and lists of gradients.
type Context = OffscreenCanvasRenderingContext2D;

/** Red, green, blue and alpha. */
type Color = readonly [number, number, number, number];

interface Stop {
  readonly color: Color;
  /** A fraction, 0..1. */
  readonly position: number;
}

const GRADIENT = /(?:linear|radial)-gradient\((?:[^()]|\([^()]*\))*\)/g;
const NUMBER = String.raw`([-\d.e]+|NaN)`;
const COLOR = new RegExp(String.raw`rgba\(${NUMBER}, ${NUMBER}, ${NUMBER}, ${NUMBER}\)(?: ${NUMBER}%)?`, 'g');

/** Fills a square, or an outline within it, with a background. One that is invalid in CSS paints nothing. */
export function paintBackground(context: Context, background: string, size: number, outline?: Path2D): void {
  const gradients = background.match(GRADIENT);
  // In reverse because the first background of a CSS list is on top.
  for (const text of gradients?.toReversed() ?? [background]) {
    const stops = readStops(text);
    const [first] = stops;
    if (!first || stops.some(({ color }) => color.some(Number.isNaN))) continue;
    context.fillStyle = gradients ? createGradient(context, text, stops, size) : writeColor(first.color);
    if (outline) context.fill(outline);
    else context.fillRect(0, 0, size, size);
  }
}

function readStops(text: string): Stop[] {
  return Array.from(text.matchAll(COLOR), (match) => {
    const [red = 0, green = 0, blue = 0, alpha = 0, percent = 0] = match.slice(1).map(Number);
    return { color: [red, green, blue, alpha], position: Math.min(1, Math.max(0, percent / 100)) };
  });
}

function createGradient(context: Context, text: string, stops: readonly Stop[], size: number): CanvasGradient {
  const gradient = createAxis(context, text, size);
  for (const { color, position } of stops.flatMap(mixLikeCss)) gradient.addColorStop(position, writeColor(color));
  return gradient;
}

function createAxis(context: Context, text: string, size: number): CanvasGradient {
  const degrees = /\(([-\d.e]+)deg/.exec(text)?.[1];
  if (degrees !== undefined) {
    const angle = (Number(degrees) * Math.PI) / 180;
    const [x, y] = [Math.sin(angle), -Math.cos(angle)];
    // In CSS, the first and the last colour are in opposite corners.
    const reach = (size / 2) * (Math.abs(x) + Math.abs(y));
    const middle = size / 2;
    return context.createLinearGradient(middle - x * reach, middle - y * reach, middle + x * reach, middle + y * reach);
  }
  const [x = 50, y = 50] = (/at ([-\d.e]+)% ([-\d.e]+)%/.exec(text) ?? []).slice(1).map(Number);
  const toFarthest = (percent: number) => (size * Math.max(Math.abs(percent), Math.abs(100 - percent))) / 100;
  const centre = [(x * size) / 100, (y * size) / 100] as const;
  return context.createRadialGradient(...centre, 0, ...centre, Math.hypot(toFarthest(x), toFarthest(y)));
}

const MIXED_STOPS = 16;

/**
 * CSS interpolates premultiplied colours, so that a transparent stop adds no tint of its own; a canvas doesn't.
 * Additional stops in between approximate the result of CSS.
 */
function mixLikeCss(stop: Stop, index: number, stops: readonly Stop[]): Stop[] {
  const last = stops[index - 1];
  if (!last || last.color[3] === stop.color[3]) return [stop];
  return Array.from({ length: MIXED_STOPS }, (_, step) => {
    const share = (step + 1) / MIXED_STOPS;
    const [before, after] = [last.color[3] * (1 - share), stop.color[3] * share];
    const alpha = before + after;
    const mix = (channel: 0 | 1 | 2) =>
      alpha > 0 ? (last.color[channel] * before + stop.color[channel] * after) / alpha : stop.color[channel];
    return {
      color: [mix(0), mix(1), mix(2), alpha],
      position: last.position + (stop.position - last.position) * share,
    };
  });
}

const writeColor = ([red, green, blue, alpha]: Color) => `rgba(${red}, ${green}, ${blue}, ${alpha})`;
