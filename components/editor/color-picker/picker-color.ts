// The colour as the picker's controls show it. Colours are stored as hex codes, in which greys have no hue, and black
// and white have no saturation. The last pick supplies what is missing.
import {
  getHexaAlphaPercent,
  type HslColor,
  hexToHsl,
  hslToHex,
  parseColorToHexa,
  setHexaAlpha,
} from '@/lib/utils/color';

export interface PickerColor extends HslColor {
  /** Whole percent. */
  readonly alpha: number;
}

export type PickedTone = Pick<HslColor, 'hue' | 'saturation'>;

/** Used until something has been picked. */
export const NO_TONE: PickedTone = { hue: 0, saturation: 0 };

const EPSILON = 0.001;

/** Returns null when the alpha isn't a number. Text without hex digits is read as black. */
export function readPickerColor(hexa: string, picked: PickedTone): PickerColor | null {
  const alpha = getHexaAlphaPercent(hexa);
  if (Number.isNaN(alpha)) return null;
  const digits = /^#?([\da-f]{6})/i.exec(hexa)?.[1] ?? '000000';
  const { hue, saturation, lightness } = hexToHsl(`#${digits}`);
  // Red is at both ends of the hue slider, whose knob must stay at the end that the user chose.
  const sameRed = hue === 0 && picked.hue === 360;
  const blackOrWhite = lightness <= EPSILON || lightness >= 100 - EPSILON;
  return {
    hue: sameRed || blackOrWhite || saturation <= EPSILON ? picked.hue : hue,
    saturation: blackOrWhite ? picked.saturation : saturation,
    lightness,
    alpha,
  };
}

// "228, 0, 43" in a brand's guidelines, "RGB 228/0/43" in a table, "rgb(228 0 43)" in a stylesheet.
const RGB_NUMBERS = /^(?:rgb)?[\s:(]*(\d{1,3})[\s,/]+(\d{1,3})[\s,/]+(\d{1,3})\s*\)?$/i;

const HEX_DIGITS = /^(?:[\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/i;

/** Reads a colour as users type it: hex codes even without "#", with three digits, or in full-width characters. */
export function readTypedColor(text: string, alphaPercent: number): string | null {
  // Double-clicking a code doesn't select its "#", so a code pasted over it ends up with two.
  const bare = text
    .normalize('NFKC')
    .trim()
    .replace(/^#+|;$/g, '');
  if (!HEX_DIGITS.test(bare)) return parseColorToHexa(bare.replace(RGB_NUMBERS, 'rgb($1, $2, $3)'), alphaPercent);
  return parseColorToHexa(`#${bare.length === 3 ? bare.replace(/./g, '$&$&') : bare}`, alphaPercent);
}

export function writePickerColor(color: PickerColor): string {
  return setHexaAlpha(hslToHex(color), color.alpha);
}

/**
 * Returns the alpha of a colour that replaces `value`. A colour chosen in place of "#00000000", the default background,
 * is opaque because it would otherwise be invisible.
 */
export function getPickedAlpha(value: string, current: PickerColor): number {
  return value.toUpperCase() === '#00000000' ? 100 : current.alpha;
}

/** The colour at a point of the pad, both coordinates 0..1. */
export function pickFromPad(x: number, y: number, current: PickerColor, value: string): PickerColor {
  return { hue: current.hue, saturation: 100 * x, lightness: 100 * (1 - y), alpha: getPickedAlpha(value, current) };
}
