// Colours are stored as `#RRGGBBAA`, in capitals. Users may enter them in other formats, and CSS styles need rgba().
import {
  useMode as addMode,
  type Color,
  clampRgb,
  converter,
  formatHex,
  formatHex8,
  modeHsl,
  modeRgb,
  parse,
} from 'culori/fn';

export { hexaToRgba } from './hexa-to-rgba';

export type ColorFormat = 'hexa' | 'rgba' | 'hsla';

/** Degrees and percentages, not rounded. */
export interface HslColor {
  readonly hue: number;
  readonly saturation: number;
  readonly lightness: number;
}

addMode(modeRgb);
addMode(modeHsl);
const toHsl = converter('hsl');
const toRgb = converter('rgb');

const RGB = String.raw`rgba?\(\s*\d{1,3}\s*,\s*\d{1,3}\s*,\s*\d{1,3}`;
const HSL = String.raw`hsla?\(\s*\d{1,3}\s*,\s*\d{1,3}%\s*,\s*\d{1,3}%`;
const withAlpha = new RegExp(String.raw`^(?:${RGB}|${HSL})\s*,\s*[01]?\.?\d*\s*\)$`);
const withoutAlpha = new RegExp(String.raw`^(?:${RGB}|${HSL})\s*\)$`);

export function setHexaAlpha(hex: string, percent: number): string {
  const alpha = Math.round((percent / 100) * 255);
  return `#${hex.replace(/^#/, '').slice(0, 6)}${alpha.toString(16).padStart(2, '0')}`.toUpperCase();
}

export function getHexaAlphaPercent(hex: string): number {
  const digits = hex.replace(/^#/, '');
  return digits.length === 8 ? Math.round((Number.parseInt(digits.slice(6), 16) / 255) * 100) : 100;
}

/**
 * Returns the stored form of a colour that was entered as hex digits, rgb() or hsl(). `alphaPercent` applies to
 * functions without an alpha; six hex digits are opaque.
 */
export function parseColorToHexa(text: string, alphaPercent: number): string | null {
  const color = text.trim();
  if (/^#[\da-f]{8}$/i.test(color)) return color.toUpperCase();
  if (/^#[\da-f]{6}$/i.test(color)) return setHexaAlpha(color, 100);
  try {
    if (withAlpha.test(color)) return writeHexa(readColor(color));
    if (withoutAlpha.test(color)) return writeHexa({ ...readColor(color), alpha: alphaPercent / 100 });
  } catch (error) {
    console.warn('Color parsing failed:', error);
  }
  return null;
}

/** Writes the colour in the given format. Returns a text unchanged if it isn't a colour. */
export function formatHexaColor(text: string, format: ColorFormat): string {
  try {
    const color = readColor(text);
    const alpha = (color.alpha ?? 1).toFixed(2);
    switch (format) {
      case 'hexa':
        return writeHexa(color);
      case 'rgba': {
        const { r, g, b } = clampRgb(toRgb(color));
        return `rgba(${Math.round(r * 255)}, ${Math.round(g * 255)}, ${Math.round(b * 255)}, ${alpha})`;
      }
      case 'hsla': {
        const { h = 0, s, l } = toHsl(clampRgb(color));
        return `hsla(${Math.round(h)}, ${Math.round(s * 100)}%, ${Math.round(l * 100)}%, ${alpha})`;
      }
      default:
        return text;
    }
  } catch (error) {
    console.error('Format conversion failed:', error);
    return text;
  }
}

/** Converts a colour with six hex digits. Greys have the hue 0. */
export function hexToHsl(hex: string): HslColor {
  const { h = 0, s, l } = toHsl(readColor(hex));
  return { hue: h, saturation: s * 100, lightness: l * 100 };
}

export function hslToHex({ hue, saturation, lightness }: HslColor): string {
  return formatHex({ mode: 'hsl', h: hue, s: saturation / 100, l: lightness / 100 }).toUpperCase();
}

function readColor(text: string): Color {
  const color = parse(text);
  if (!color) throw new Error(`Not a color: ${text}`);
  return color;
}

function writeHexa(color: Color): string {
  return formatHex8(color).toUpperCase();
}
