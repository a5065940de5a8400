import { Input, NumberField, type SegmentOption, Segments, Slider } from '@/components/ui';
import { useLabelTexts } from '@/i18n';
import type { ColorFormat } from '@/lib/utils/color';
import { FieldGroup } from '../style-fields/FieldGroup';
import { ColorPad } from './ColorPad';
import { ScreenPickerButton } from './ScreenPickerButton';
import type { Picker } from './use-picker';

const formats: readonly SegmentOption<ColorFormat>[] = [
  { value: 'hexa', label: 'HEX' },
  { value: 'rgba', label: 'RGB' },
  { value: 'hsla', label: 'HSL' },
];
const examples: Record<ColorFormat, string> = {
  hexa: '#000000FF',
  rgba: 'rgba(0, 0, 0, 1)',
  hsla: 'hsla(0, 0%, 0%, 1)',
};
// The gradient ends where the centre of the slider's knob does, 6 px from both ends of the rail.
const rainbow = 'linear-gradient(to right in hsl longer hue, #f00 6px, #f00 calc(100% - 6px))';

export interface PickerBodyProps {
  picker: Picker;
  value: string;
  showAlpha: boolean;
}

export function PickerBody({ picker, value, showAlpha }: PickerBodyProps) {
  const { color, format, pick } = picker;
  const { hue, colorCode } = useLabelTexts();
  const setAlpha = (alpha: number) => pick({ ...color, alpha });
  return (
    <div className="flex flex-col gap-2">
      <ColorPad picker={picker} value={value} />
      <div className="mt-1 flex h-6 items-center gap-3 text-fg-muted">
        <span className="w-9 shrink-0">{hue}</span>
        <Slider
          label={hue}
          max={360}
          rail={rainbow}
          value={Math.round(color.hue)}
          onValueChange={(angle) => pick({ ...color, hue: angle })}
        />
      </div>
      {showAlpha && (
        <div className="flex h-6.5 items-center gap-3 text-fg-muted">
          <span className="w-9 shrink-0">Alpha</span>
          <Slider label="Alpha" value={color.alpha} onValueChange={setAlpha} />
          <NumberField label="Alpha" unit="%" min={0} max={100} value={color.alpha} onValueChange={setAlpha} />
        </div>
      )}
      <FieldGroup title={colorCode}>
        <Segments label={colorCode} value={format} onValueChange={picker.setFormat} options={formats} />
      </FieldGroup>
      <div className="flex gap-2">
        <Input
          aria-label={colorCode}
          className="flex-1"
          inputClassName="font-mono text-meta"
          spellCheck={false}
          autoComplete="off"
          placeholder={examples[format]}
          value={picker.text}
          invalid={picker.isInvalid}
          onChange={(event) => picker.type(event.target.value)}
          onKeyDown={(event) => event.key === 'Enter' && event.currentTarget.blur()}
          onBlur={picker.finishTyping}
        />
        <ScreenPickerButton onPick={picker.takeFromScreen} />
      </div>
    </div>
  );
}
