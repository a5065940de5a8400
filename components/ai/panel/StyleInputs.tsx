import { useEffect, useRef } from 'react';
import { Ellipsis, Icon, OptionTileButton, Select } from '@/components/ui';
import { USAGE_CATEGORIES } from '@/config/ai/usages';
import { useLanguage } from '@/i18n';
import { VISIBLE_ICON_STYLES } from '@/lib/ai/icon-styles';
import { usageById } from '@/lib/ai/usages';
import { useGeneratorStore } from '@/stores/generator';
import { MATERIAL_GRID_DEFAULTS, MATERIAL_GRID_GAP } from '../result-grid';
import { useCatalogNames } from './catalog-names';
import { computeStyleGridLayout } from './dock-layout';
import { useShownWidth } from './use-shown-width';

const SELECTION_MS = 300;

export function StyleInputs({ disabled }: { readonly disabled: boolean }) {
  return (
    <>
      <UsageChoice />
      <StyleChoice disabled={disabled} />
    </>
  );
}

function UsageChoice() {
  const { usage } = useLanguage().t.ai;
  const { getUsageName, getSubUsageName } = useCatalogNames();
  const selectedUsage = useGeneratorStore((state) => state.selectedUsage);
  const selectedSubUsage = useGeneratorStore((state) => state.selectedSubUsage);
  const { setSelectedUsage, setSelectedSubUsage } = useGeneratorStore.getState();
  const subCategories = (selectedUsage && usageById.get(selectedUsage)?.subCategories) || [];
  return (
    <div className="flex items-center gap-2">
      <span className="mr-1 shrink-0 text-fg-muted">{usage.label}</span>
      <Select
        label={usage.category}
        placeholder={usage.category}
        className="-outline-offset-2 flex-1 basis-0"
        value={selectedUsage ?? undefined}
        onValueChange={setSelectedUsage}
        options={USAGE_CATEGORIES.map((category) => ({ value: category.id, label: getUsageName(category) }))}
      />
      <Select
        label={usage.subCategory}
        placeholder={usage.subCategory}
        className="-outline-offset-2 flex-1 basis-0"
        disabled={subCategories.length === 0}
        value={selectedSubUsage ?? undefined}
        onValueChange={setSelectedSubUsage}
        options={subCategories.map((category) => ({ value: category.id, label: getSubUsageName(category) }))}
      />
    </div>
  );
}

function StyleChoice({ disabled }: { readonly disabled: boolean }) {
  const { styles } = useLanguage().t.ai;
  const { getStyleName } = useCatalogNames();
  const selectedStyle = useGeneratorStore((state) => state.selectedStyle);
  const justSelectedStyle = useJustSelectedStyle();
  const isGenerating = useGeneratorStore((state) => state.isGenerating);
  const area = useRef<HTMLDivElement>(null);
  const width = useShownWidth(area);
  const { columns, columnWidth } = width > 0 ? computeStyleGridLayout(width) : MATERIAL_GRID_DEFAULTS;
  const select = (styleId: string) => {
    const { setSelectedStyle, setJustSelectedStyle } = useGeneratorStore.getState();
    setSelectedStyle(styleId);
    setJustSelectedStyle(styleId);
  };
  return (
    <>
      <div className="sticky top-0 z-1 flex h-7 items-center justify-between gap-3 bg-panel">
        <h3 className="shrink-0 text-fg-muted">{styles.label}</h3>
        {selectedStyle && <Ellipsis className="font-semibold text-fg">{getStyleName(selectedStyle)}</Ellipsis>}
      </div>
      <div
        ref={area}
        className="grid"
        style={{ gridTemplateColumns: `repeat(${columns}, ${columnWidth}px)`, gap: MATERIAL_GRID_GAP }}
      >
        {VISIBLE_ICON_STYLES.map(({ id, icon }) => (
          <OptionTileButton
            key={id}
            label={getStyleName(id)}
            icon={<Icon icon={icon} className="size-6" />}
            selected={id === selectedStyle}
            animate={id === justSelectedStyle}
            disabled={disabled || isGenerating}
            className="-outline-offset-4 scroll-mt-8 px-0.5"
            onClick={() => select(id)}
          />
        ))}
      </div>
    </>
  );
}

/** The style whose tile plays the animation for a new selection. */
function useJustSelectedStyle(): string | null {
  const justSelectedStyle = useGeneratorStore((state) => state.justSelectedStyle);
  useEffect(() => {
    if (!justSelectedStyle) return;
    const timer = setTimeout(() => useGeneratorStore.getState().setJustSelectedStyle(null), SELECTION_MS);
    return () => clearTimeout(timer);
  }, [justSelectedStyle]);
  return justSelectedStyle;
}
