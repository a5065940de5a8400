// Parses colours as AI models write them. Renderers, and so records, support only hex codes of six or eight digits.
import { useMode as addMode, clampRgb, colorsNamed, converter, formatHex8, modeHsl, modeRgb, parse } from 'culori/fn';

addMode(modeRgb);
addMode(modeHsl);
const toRgb = converter('rgb');

const NAMES = new Map<string, number>(Object.entries(colorsNamed));

/** Undefined when the text isn't a colour. */
export function readAgentColor(value: unknown): string | undefined {
  if (typeof value !== 'string') return undefined;
  const text = value.trim();
  if (/^#([\da-f]{6}|[\da-f]{8})$/i.test(text)) return text;
  if (/^#[\da-f]{3,4}$/i.test(text)) return `#${text.slice(1).replace(/./g, '$&$&')}`.toUpperCase();
  const written = /^(rgb|hsl)a?\(/i.test(text) ? parse(text) : undefined;
  if (written) return formatHex8(clampRgb(toRgb(written))).toUpperCase();
  const name = text.toLowerCase();
  if (name === 'transparent') return '#00000000';
  const rgb = NAMES.get(name);
  return rgb === undefined ? undefined : `#${rgb.toString(16).padStart(6, '0')}`.toUpperCase();
}
