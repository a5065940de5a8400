import { Pipette } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { IconButton, useStableCallback } from '@/components/ui';
import { useLabelTexts } from '@/i18n';

declare global {
  interface Window {
    /** Chromium's picker for any colour on the screen. */
    EyeDropper?: new () => { open: (options: { signal: AbortSignal }) => Promise<{ sRGBHex: string }> };
  }
}

/** Renders nothing where the platform can't pick from the screen. */
export function ScreenPickerButton({ onPick }: { onPick: (hex: string) => void }) {
  const [EyeDropper] = useState(() => window.EyeDropper);
  const { pickFromScreen } = useLabelTexts();
  const opened = useRef<AbortController>(undefined);
  const report = useStableCallback(onPick);
  useEffect(() => () => opened.current?.abort(), []);
  if (!EyeDropper) return null;

  const pick = async () => {
    opened.current = new AbortController();
    const answer = await new EyeDropper().open({ signal: opened.current.signal }).catch(() => null);
    if (answer) report(answer.sRGBHex);
    else console.log('Eye dropper cancelled');
  };
  return (
    <IconButton
      label={pickFromScreen}
      icon={<Pipette />}
      variant="secondary"
      // Above the button, the tooltip would cover the choice of formats.
      tooltipSide="bottom"
      onClick={pick}
    />
  );
}
