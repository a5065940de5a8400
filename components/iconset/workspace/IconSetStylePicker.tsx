import { Palette } from 'lucide-react';
import { OptionTileButton } from '@/components/ui';
import { ICON_SET_STYLES, type IconSetStyle, isIconSetStyle } from '@/lib/icon-set/icon-set-spec';
import { FieldCaption } from '../FieldCaption';
import { useIconSetTexts } from '../use-icon-set-texts';
import { IconSetStyleGlyph } from './IconSetStyleGlyph';

export interface IconSetStylePickerProps {
  readonly value: IconSetStyle | null | undefined;
  readonly onChange: (style: IconSetStyle) => void;
  readonly disabled?: boolean;
  readonly hideLabel?: boolean;
}

const STYLES = Object.keys(ICON_SET_STYLES).filter(isIconSetStyle);

export function IconSetStylePicker({ value, onChange, disabled, hideLabel = false }: IconSetStylePickerProps) {
  const t = useIconSetTexts();
  return (
    <fieldset disabled={disabled} className="min-w-0">
      {!hideLabel && <FieldCaption icon={<Palette />}>{t.styles}</FieldCaption>}
      {/* biome-ignore lint/a11y/useSemanticElements: the outer fieldset already disables the fields */}
      <div role="group" aria-label={t.styles} className="grid grid-cols-3 gap-2">
        {STYLES.map((style) => (
          <OptionTileButton
            key={style}
            label={t[style]}
            icon={<IconSetStyleGlyph style={style} />}
            selected={style === value}
            animate
            className="aspect-auto h-15"
            onClick={() => onChange(style)}
          />
        ))}
      </div>
    </fieldset>
  );
}
