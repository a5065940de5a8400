import { useEffect, useEffectEvent, useMemo, useState } from 'react';
import { type ColorFormat, formatHexaColor, setHexaAlpha } from '@/lib/utils/color';
import {
  getPickedAlpha,
  NO_TONE,
  type PickedTone,
  type PickerColor,
  readPickerColor,
  readTypedColor,
  writePickerColor,
} from './picker-color';

interface Shown {
  /** The value from which `color` was read. */
  readonly value: string;
  readonly color: PickerColor;
  readonly picked: PickedTone;
  /** Set during a drag on the pad. Meanwhile, the colour stays as picked, without the rounding of hex codes. */
  readonly dragging: boolean;
}

const BLACK: PickerColor = { ...NO_TONE, lightness: 0, alpha: 100 };
const TYPING_DELAY_MS = 300;

function readValue(shown: Shown, value: string): Shown {
  const color = readPickerColor(value, shown.picked);
  if (!color) console.warn('Invalid color value:', value);
  return { ...shown, value, color: color ?? shown.color };
}

export type Picker = ReturnType<typeof usePicker>;

/** State and actions of one colour picker. The colour itself belongs to the caller. */
export function usePicker(value: string, onChange: (hexa: string) => void) {
  const [shown, setShown] = useState(() => readValue({ value, color: BLACK, picked: NO_TONE, dragging: false }, value));
  const [format, setFormat] = useState<ColorFormat>('hexa');
  // The text in the entry field while the user is typing. Otherwise, the field shows the value.
  const [draft, setDraft] = useState<string | null>(null);
  const [invalidText, setInvalidText] = useState<string | null>(null);
  if (shown.value !== value) setShown(shown.dragging ? { ...shown, value } : readValue(shown, value));
  const { color } = shown;
  const formatted = useMemo(() => formatHexaColor(value, format), [value, format]);

  const report = (next: PickerColor, hexa: string) => {
    setShown((last) => ({ ...last, color: next, picked: next }));
    onChange(hexa);
  };
  const applyHexa = (hexa: string) => {
    const next = readPickerColor(hexa, shown.picked);
    if (next) report(next, hexa);
  };
  const readDraft = () => {
    const hexa = draft === null ? null : readTypedColor(draft, getPickedAlpha(value, color));
    setInvalidText(hexa ? null : draft);
    if (hexa) applyHexa(hexa);
  };
  const readAfterPause = useEffectEvent(readDraft);
  useEffect(() => {
    if (draft === null) return;
    const timer = setTimeout(readAfterPause, TYPING_DELAY_MS);
    return () => clearTimeout(timer);
  }, [draft]);

  return {
    color,
    format,
    setFormat,
    text: draft ?? formatted,
    /** Set when the typed text isn't a colour. */
    isInvalid: draft !== null && draft === invalidText,
    type: setDraft,
    /** Applies the typed text, and shows the value again. */
    finishTyping: () => {
      readDraft();
      setDraft(null);
    },
    pick: (next: PickerColor) => {
      setDraft(null);
      report(next, writePickerColor(next));
    },
    setDragging: (dragging: boolean) =>
      setShown((last) => (dragging ? { ...last, dragging } : readValue({ ...last, dragging }, last.value))),
    /** Applies a colour from the screen, given as six hex digits. */
    takeFromScreen: (hex: string) => {
      if (!/^#[\da-f]{6}$/i.test(hex)) {
        console.warn('Invalid color from eye dropper:', hex);
        return;
      }
      setDraft(null);
      applyHexa(setHexaAlpha(hex, getPickedAlpha(value, color)));
    },
  };
}
