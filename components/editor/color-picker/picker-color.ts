// The colour as the picker's controls show it. Records hold hex texts, in which greys have no hue, and black and white
// no saturation either: those come from what was picked last.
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

/** Nothing was picked yet. */
export const NO_TONE: PickedTone = { hue: 0, saturation: 0 };

const NEARLY_NOTHING = 0.001;

/** Null when the text's alpha is no number. A text without hex digits shows as black. */
export function readPickerColor(hexa: string, picked: PickedTone): PickerColor | null {
  const alpha = getHexaAlphaPercent(hexa);
  if (Number.isNaN(alpha)) return null;
  const digits = /^#?([\da-f]{6})/i.exec(hexa)?.[1] ?? '000000';
  const { hue, saturation, lightness } = hexToHsl(`#${digits}`);
  // Red lies at both ends of the hue slider, whose knob stays where it was led.
  const sameRed = hue === 0 && picked.hue === 360;
  const blackOrWhite = lightness <= NEARLY_NOTHING || lightness >= 100 - NEARLY_NOTHING;
  return {
    hue: sameRed || blackOrWhite || saturation <= NEARLY_NOTHING ? picked.hue : hue,
    saturation: blackOrWhite ? picked.saturation : saturation,
    lightness,
    alpha,
  };
}

/** A colour as people type it: hex codes also without "#", with three digits, or in full-width letters. */
export function readTypedColor(text: string, alphaPercent: number): string | null {
  const color = text.normalize('NFKC').trim();
  const digits = /^#?([\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/i.exec(color)?.[1];
  if (!digits) return parseColorToHexa(color, alphaPercent);
  return parseColorToHexa(`#${digits.length === 3 ? digits.replace(/./g, '$&$&') : digits}`, alphaPercent);
}

export function writePickerColor(color: PickerColor): string {
  return setHexaAlpha(hslToHex(color), color.alpha);
}

/** The colour at a point of the pad, both coordinates 0..1. On a colour that can't be seen the pick is opaque. */
export function pickFromPad(x: number, y: number, current: PickerColor, value: string): PickerColor {
  const alpha = value.toUpperCase() === '#00000000' ? 100 : current.alpha;
  return { hue: current.hue, saturation: 100 * x, lightness: 100 * (1 - y), alpha };
}
