import { useState } from 'react';
import { useCatalogNames } from '@/components/ai/panel/catalog-names';
import { IconSetStylePicker } from '@/components/iconset/workspace/IconSetStylePicker';
import { Icon, OptionTileButton } from '@/components/ui';
import { ICON_STYLES } from '@/config/ai/icon-styles';
import { useLanguage } from '@/i18n';
import { ICONSET_TEXTS } from '@/i18n/icon-set';
import { CardFrame, SkipButton } from './CardFrame';
import { readQuestion, type ToolChoiceProps, useIsForIconSet } from './tool-choice';

export function StyleCard({ toolCall, onSelect, onSkip, disabled }: ToolChoiceProps) {
  const { language } = useLanguage();
  const { getStyleName } = useCatalogNames();
  const isForIconSet = useIsForIconSet(toolCall);
  const [chosen, setChosen] = useState<string | null>(null);
  const choose = (id: string) => {
    setChosen(id);
    onSelect(id);
  };
  return (
    <CardFrame
      title={readQuestion(toolCall) ?? ICONSET_TEXTS[language].styles}
      maxHeight={320}
      footer={onSkip && <SkipButton onSkip={onSkip} disabled={disabled} />}
    >
      {isForIconSet ? (
        <IconSetStylePicker value={null} onChange={choose} disabled={disabled} hideLabel />
      ) : (
        <div className="grid @md:grid-cols-4 @xl:grid-cols-5 grid-cols-3 gap-2 pb-1">
          {ICON_STYLES.map(({ id, icon }) => (
            <OptionTileButton
              key={id}
              label={getStyleName(id)}
              icon={<Icon icon={icon} className="size-5" />}
              selected={id === chosen}
              disabled={disabled}
              onClick={() => choose(id)}
            />
          ))}
        </div>
      )}
    </CardFrame>
  );
}
