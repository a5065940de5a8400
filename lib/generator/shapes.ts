// Outlines and clip transforms of icons and layers, as SVG text in the unit square. The scene, the glass masks and the
// preview panels share them.
import type { BackgroundLayer, ProcessingOptions } from './processing-options';

/** x and y of two control points and of the end point. */
type Cubic = readonly [number, number, number, number, number, number];

const SQUARE = 'M 0 0 L 1 0 L 1 1 L 0 1 Z';
const CIRCLE =
  'M 0.5 0 C 0.7761423749 0 1 0.2238576251 1 0.5 C 1 0.7761423749 0.7761423749 1 0.5 1 ' +
  'C 0.2238576251 1 0 0.7761423749 0 0.5 C 0 0.2238576251 0.2238576251 0 0.5 0 Z';

/** The top-right corner of the squircle from (1, 0.364258), anticlockwise. The other corners mirror it. */
const CORNER: readonly Cubic[] = [
  [1, 0.350349, 1.000006, 0.336442, 0.999918, 0.322533],
  [0.99985, 0.310818, 0.999716, 0.299106, 0.999398, 0.287394],
  [0.998706, 0.261872, 0.997204, 0.23613, 0.992668, 0.210892],
  [0.988065, 0.185289, 0.980555, 0.161461, 0.968714, 0.138199],
  [0.957076, 0.115335, 0.941869, 0.094413, 0.923728, 0.076272],
  [0.905587, 0.058131, 0.884665, 0.042924, 0.861801, 0.031286],
  [0.838539, 0.019445, 0.814711, 0.011935, 0.789108, 0.007332],
  [0.76387, 0.002796, 0.738128, 0.001294, 0.712606, 0.000602],
  [0.700894, 0.000284, 0.689182, 0.00015, 0.677467, 0.000082],
  [0.663558, -0.000006, 0.649651, 0, 0.635742, 0],
];
const SQUIRCLE = createSquirclePath();

/** Returns the outline of a shape, or the squircle for an unknown name. */
export function getShapePath(shape: string, radius = 20): string {
  if (shape === 'square') return SQUARE;
  if (shape === 'circle') return CIRCLE;
  if (shape !== 'rounded') return SQUIRCLE;
  const r = Math.min(100, Math.max(0, radius)) / 100;
  const far = 1 - r;
  return `M ${r} 0 L ${far} 0 Q 1 0 1 ${r} L 1 ${far} Q 1 1 ${far} 1 L ${r} 1 Q 0 1 0 ${far} L 0 ${r} Q 0 0 ${r} 0 Z`;
}

/** Returns the icon's scale and rotation about the centre, or undefined when they have no effect. */
export function getIconClipTransform(
  options: Pick<ProcessingOptions, 'iconScale'> & Partial<Pick<ProcessingOptions, 'iconRotation'>>,
): string | undefined {
  const scale = options.iconScale / 100;
  const rotation = options.iconRotation ?? 0;
  if (Math.abs(scale - 1) < 1e-4 && Math.abs(rotation) < 1e-4) return undefined;
  return matrixAboutCentre(scale, rotation, 0, 0);
}

/** Returns the layer's margin, rotation and offset, or undefined when they have no effect. */
export function getLayerClipTransform(
  layer: Partial<Pick<BackgroundLayer, 'margin' | 'rotation' | 'offset'>>,
): string | undefined {
  const scale = Math.max(0, 1 - (2 * Math.min(50, Math.max(0, layer.margin ?? 0))) / 100);
  const rotation = layer.rotation ?? 0;
  const x = (layer.offset?.x ?? 0) / 100;
  const y = (layer.offset?.y ?? 0) / 100;
  const isCentred = Math.abs(x) < 1e-6 && Math.abs(y) < 1e-6;
  if (Math.abs(scale - 1) < 1e-4 && Math.abs(rotation) < 1e-4 && isCentred) return undefined;
  return matrixAboutCentre(scale, rotation, x, y);
}

function matrixAboutCentre(scale: number, degrees: number, x: number, y: number): string {
  const angle = (degrees * Math.PI) / 180;
  const a = Math.cos(angle) * scale;
  const b = Math.sin(angle) * scale;
  const values = [a, b, -b, a, 0.5 - 0.5 * a + 0.5 * b + x, 0.5 - 0.5 * b - 0.5 * a + y];
  return `matrix(${values.map(writeMatrixValue).join(' ')})`;
}

function writeMatrixValue(value: number): string {
  return String(Math.abs(value) < 1e-6 ? 0 : Number(value.toFixed(6)));
}

function createSquirclePath(): string {
  const reversed = reverse(CORNER);
  return [
    `M ${write(1, 0.364258)}`,
    ...CORNER.map((cubic) => writeCubic(cubic)),
    `L ${write(0.364258, 0)}`,
    ...reversed.map((cubic) => writeCubic(cubic, { mirrorX: true })),
    `L ${write(0, 0.635742)}`,
    ...CORNER.map((cubic) => writeCubic(cubic, { mirrorX: true, mirrorY: true })),
    `L ${write(0.635742, 1)}`,
    ...reversed.map((cubic) => writeCubic(cubic, { mirrorY: true })),
    'Z',
  ].join(' ');
}

/** The same curve from its end to its start, (1, 0.364258). */
function reverse(curve: readonly Cubic[]): Cubic[] {
  return curve
    .map(([x1, y1, x2, y2], index): Cubic => {
      const [, , , , startX, startY] = curve[index - 1] ?? [0, 0, 0, 0, 1, 0.364258];
      return [x2, y2, x1, y1, startX, startY];
    })
    .reverse();
}

function writeCubic([x1, y1, x2, y2, x, y]: Cubic, { mirrorX = false, mirrorY = false } = {}): string {
  const place = (px: number, py: number) => write(mirrorX ? 1 - px : px, mirrorY ? 1 - py : py);
  return `C ${place(x1, y1)} ${place(x2, y2)} ${place(x, y)}`;
}

function write(x: number, y: number): string {
  return `${x.toFixed(6)} ${y.toFixed(6)}`;
}
