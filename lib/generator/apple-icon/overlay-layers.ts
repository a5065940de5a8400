// The seven layers of the glass effect, which are drawn over the icon.

export type LiquidGlassMaskName = 'rim' | 'top-rim' | 'specular' | 'undershine' | 'ambient';

export interface LiquidGlassOverlayLayer {
  readonly key: string;
  readonly mask: LiquidGlassMaskName;
  /** An image made from the icon, or a plain fill with `background`. */
  readonly content: 'source' | 'frosted' | 'refracted' | 'fill';
  readonly background?: string;
  readonly filter?: string;
  readonly mixBlendMode: 'normal' | 'screen' | 'multiply';
  readonly opacity: number;
  readonly transform?: string;
}

type Rgb = readonly [number, number, number];
/** Colour, alpha, and position in percent. */
type Stop = readonly [Rgb, number, number];

const WHITE: Rgb = [255, 255, 255];
const SKY: Rgb = [212, 245, 255];
const INK: Rgb = [12, 18, 28];

/** Returns the layers in stacking order. `intensity` is a percentage, and the blurs grow with `size`. */
export function getLiquidGlassOverlayLayers(size: number, intensity: number): LiquidGlassOverlayLayer[] {
  const strength = getGlassStrength(intensity);
  const unit = size / 400;
  const leading = 0.4 + 0.16 * strength;
  const trailing = 0.26 + 0.1 * strength;
  const specular = 0.34 + 0.16 * strength;
  const occlusion = 0.22 + 0.1 * strength;
  const rimBlur = (0.7 + 0.9 * strength) * unit;
  const rimOpacity = 0.02 + 0.02 * strength;
  return [
    {
      key: 'rim-refract',
      mask: 'rim',
      content: 'refracted',
      mixBlendMode: 'normal',
      opacity: 0.12 + 0.06 * strength,
      transform: `scale(${(1.0018 + 0.0038 * strength).toFixed(4)})`,
    },
    {
      key: 'rim-source',
      mask: 'rim',
      content: 'source',
      mixBlendMode: 'normal',
      opacity: rimOpacity,
      transform: `scale(${(1.0008 + 0.0018 * strength).toFixed(4)})`,
    },
    { key: 'rim-frost', mask: 'rim', content: 'frosted', mixBlendMode: 'normal', opacity: rimOpacity },
    {
      key: 'highlight-leading',
      mask: 'top-rim',
      content: 'fill',
      background: linear(315, [
        [WHITE, leading, 0],
        [SKY, 0.64 * leading, 22],
        [WHITE, 0.16 * leading, 52],
        [WHITE, 0, 78],
      ]),
      filter: `blur(${rimBlur}px)`,
      mixBlendMode: 'screen',
      opacity: 0.94,
    },
    {
      key: 'highlight-trailing',
      mask: 'undershine',
      content: 'fill',
      background: linear(135, [
        [WHITE, 0, 0],
        [WHITE, 0.12 * trailing, 38],
        [WHITE, 0.72 * trailing, 78],
        [WHITE, trailing, 100],
      ]),
      filter: `blur(${Math.max(0.6, 0.9 * rimBlur)}px)`,
      mixBlendMode: 'screen',
      opacity: 0.88,
    },
    {
      key: 'corner-specular',
      mask: 'specular',
      content: 'fill',
      background: [
        radial(14, 11, [
          [WHITE, specular, 0],
          [WHITE, 0.52 * specular, 18],
          [WHITE, 0, 42],
        ]),
        radial(88, 90, [
          [WHITE, 0.58 * specular, 0],
          [WHITE, 0.24 * specular, 18],
          [WHITE, 0, 40],
        ]),
      ].join(', '),
      filter: `blur(${(0.9 + 1.2 * strength) * unit}px)`,
      mixBlendMode: 'screen',
      opacity: 0.96,
    },
    {
      key: 'corner-occlusion',
      mask: 'ambient',
      content: 'fill',
      background: [
        radial(92, 8, [
          [INK, occlusion, 0],
          [INK, 0.42 * occlusion, 20],
          [INK, 0, 44],
        ]),
        radial(8, 92, [
          [INK, 0.92 * occlusion, 0],
          [INK, 0.38 * occlusion, 22],
          [INK, 0, 46],
        ]),
      ].join(', '),
      filter: `blur(${(1 + 1.2 * strength) * unit}px)`,
      mixBlendMode: 'multiply',
      opacity: 0.96,
    },
  ];
}

/** The intensity as a fraction, 0..1. */
export function getGlassStrength(intensity: number): number {
  return Math.min(100, Math.max(0, intensity)) / 100;
}

/** Writes a CSS colour. Alpha is clamped and has four decimals. */
function writeRgba([red, green, blue]: Rgb, alpha: number): string {
  return `rgba(${red}, ${green}, ${blue}, ${Math.min(1, Math.max(0, alpha)).toFixed(4)})`;
}

function linear(degrees: number, stops: readonly Stop[]): string {
  return `linear-gradient(${degrees}deg, ${writeStops(stops)})`;
}

function radial(x: number, y: number, stops: readonly Stop[]): string {
  return `radial-gradient(circle at ${x}% ${y}%, ${writeStops(stops)})`;
}

function writeStops(stops: readonly Stop[]): string {
  return stops.map(([color, alpha, percent]) => `${writeRgba(color, alpha)} ${percent}%`).join(', ');
}
