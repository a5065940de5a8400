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
  const request = useRef<AbortController>(undefined);
  const report = useStableCallback(onPick);
  useEffect(() => () => request.current?.abort(), []);
  if (!EyeDropper) return null;

  const pick = async () => {
    request.current = new AbortController();
    const result = await new EyeDropper().open({ signal: request.current.signal }).catch(() => null);
    if (result) report(result.sRGBHex);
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
