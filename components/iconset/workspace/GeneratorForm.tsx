import { PencilLine, Plus } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';
import type { VariantPreferences } from '@/client/ai/generation-settings';
import { DesignBriefRewriteButton, ModelSeriesSelect } from '@/components/ai';
import { Button, Input, PanelHeader, Row, TextArea } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { createIconSetBrief, DESIGN_BRIEF_MAX_LENGTH } from '@/lib/ai/design-brief';
import { AI_GENERATION_SERIES } from '@/lib/ai/model-series';
import { groupModelsIntoSeries } from '@/lib/ai/model-series-groups';
import type { AiGenerationModel } from '@/lib/ai/model-types';
import { isRecraftSvgModel } from '@/lib/ai/svg-models';
import { DEFAULT_ICON_SET_MODEL, ICON_SET_STYLES, parseIconSetSpec } from '@/lib/icon-set/icon-set-spec';
import { FieldCaption } from '../FieldCaption';
import { useIconSetTexts } from '../use-icon-set-texts';
import { type IconSetBrief, listBriefIcons } from './brief';
import { IconSetNamesInput } from './IconSetNamesInput';
import { IconSetOutputOptions } from './IconSetOutputOptions';
import { IconSetReferencePicker } from './IconSetReferencePicker';
import { IconSetStylePicker } from './IconSetStylePicker';

export interface GeneratorFormProps {
  readonly brief: IconSetBrief;
  readonly onChange: (part: Partial<IconSetBrief>) => void;
  readonly onNew: () => void;
  readonly models: readonly AiGenerationModel[];
  /** The model that will generate the set. */
  readonly model: string | undefined;
  /** Set while a set is being generated. The form then shows its description and can't be changed. */
  readonly isLocked: boolean;
  readonly isRunning: boolean;
  readonly userId: string | null;
  readonly onSignIn: () => void;
  /** Prices and the main button. */
  readonly children: ReactNode;
}

/** The form for a new set. Price and start button stay at the bottom while the rest scrolls. */
export function GeneratorForm({ children, ...form }: GeneratorFormProps) {
  const { brief, onChange, onNew, isLocked, model } = form;
  const t = useIconSetTexts();
  const id = useId();
  const isSvg = brief.outputFormat === 'svg' || (model !== undefined && isRecraftSvgModel(model));
  return (
    <section
      aria-label={t.title}
      className="flex w-side-panel shrink-0 flex-col border-line border-r bg-panel text-ui max-[900px]:w-full max-[900px]:border-r-0"
    >
      <PanelHeader title={t.title}>
        <Button variant="ghost" icon={<Plus />} disabled={isLocked} onClick={onNew}>
          {t.newSet}
        </Button>
      </PanelHeader>
      <fieldset
        disabled={isLocked}
        className="flex min-h-0 min-w-0 flex-1 flex-col gap-4 overflow-y-auto px-4 pb-4 *:shrink-0 [@media(height<800px)]:gap-3"
      >
        <Row label={t.name} htmlFor={`${id}-name`}>
          <Input
            id={`${id}-name`}
            maxLength={80}
            autoComplete="off"
            value={brief.name}
            className="flex-1"
            onChange={({ target }) => onChange({ name: target.value })}
          />
        </Row>
        <IconSetNamesInput
          names={brief.icons}
          onNamesChange={(icons) => onChange({ icons })}
          draft={brief.draftNames}
          onDraftChange={(draftNames) => onChange({ draftNames })}
          disabled={isLocked}
        />
        <IconSetStylePicker value={brief.style} onChange={(style) => onChange({ style })} />
        <IconSetOutputOptions
          icons={brief.icons}
          outputFormat={isSvg ? 'svg' : 'png'}
          onOutputFormatChange={(outputFormat) => onChange({ outputFormat })}
          animation={brief.animation}
          onAnimationChange={(animation) => onChange({ animation })}
        />
        {!isSvg && <IconSetReferencePicker value={brief.reference} onChange={(reference) => onChange({ reference })} />}
      </fieldset>
      <div className="flex shrink-0 flex-col gap-3 border-line border-t px-4 pt-3 pb-4">
        <Direction {...form} />
        <ModelField {...form} />
        {children}
      </div>
    </section>
  );
}

type PartProps = Omit<GeneratorFormProps, 'children'>;

function Direction({ brief, onChange, isLocked, isRunning, userId, onSignIn }: PartProps) {
  const t = useIconSetTexts();
  const id = useId();
  const { appearance } = ICON_SET_STYLES[brief.style];
  const request = createIconSetBrief(brief.direction, { ...brief, icons: listBriefIcons(brief), appearance });
  return (
    <fieldset disabled={isLocked} className="min-w-0">
      <div className="mb-1 flex flex-wrap items-center">
        <FieldCaption icon={<PencilLine />} id={id} className="mb-0">
          {t.direction}
        </FieldCaption>
        <DesignBriefRewriteButton
          brief={request}
          userId={userId}
          onSignIn={onSignIn}
          onChange={(direction) => onChange({ direction })}
          disabled={isRunning || !parseIconSetSpec(request.iconSet)}
        />
      </div>
      <TextArea
        aria-labelledby={id}
        rows={2}
        maxLength={DESIGN_BRIEF_MAX_LENGTH}
        placeholder={t.directionHint}
        value={brief.direction}
        className="field-sizing-content max-h-28 min-h-12 [@media(height<800px)]:max-h-20"
        onChange={({ target }) => onChange({ direction: target.value })}
      />
    </fieldset>
  );
}

/** The label is placed on top of the field, so that the list opens at full width. */
function ModelField({ models, model, onChange, isLocked }: PartProps) {
  const t = useIconSetTexts();
  const { updates } = useLanguage().t.userSettings.about;
  const [variants, setVariants] = useState<VariantPreferences>({});
  const change = (id: string) => onChange({ model: id, outputFormat: isRecraftSvgModel(id) ? 'svg' : 'png' });
  // The service has replaced the models that this version can use for icon sets.
  if (!model) {
    return (
      <Row label={t.model} className="justify-between" labelClassName="w-auto">
        <span role="alert" className="text-destructive">
          {updates.requiredTitle}
        </span>
      </Row>
    );
  }
  return (
    <div className="relative -my-1">
      <span className="pointer-events-none absolute inset-y-0 left-0 flex items-center text-fg-muted">{t.model}</span>
      <ModelSeriesSelect
        label={t.model}
        series={groupModelsIntoSeries(models, AI_GENERATION_SERIES)}
        selectedModel={model}
        defaultModel={DEFAULT_ICON_SET_MODEL}
        onModelChange={change}
        seriesVariantPreferences={variants}
        onSeriesVariantChange={(seriesId, modelId) => setVariants({ ...variants, [seriesId]: modelId })}
        disabled={isLocked}
        className="-mx-2 w-[calc(100%+16px)] justify-end bg-transparent pl-30 [&>.ml-auto]:hidden"
      />
    </div>
  );
}
