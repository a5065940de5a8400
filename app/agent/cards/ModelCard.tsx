import { useMemo } from 'react';
import { ModelSeriesPicker } from '@/components/ai';
import { Button } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { getDefaultEditModelId, getDefaultGenerationModelId } from '@/lib/ai/default-models';
import { AI_EDIT_MODELS } from '@/lib/ai/edit-models';
import { AI_GENERATION_MODELS } from '@/lib/ai/generation-models';
import { AI_UPSCALE_MODELS } from '@/lib/ai/image-tool-models';
import { AI_EDIT_SERIES, AI_GENERATION_SERIES } from '@/lib/ai/model-series';
import { groupModelsIntoSeries, type ModelSeriesGroup } from '@/lib/ai/model-series-groups';
import { isCurrentModelId } from '@/lib/ai/retired-models';
import { isIconSetModel } from '@/lib/icon-set/icon-set-models';
import { DEFAULT_ICON_SET_MODEL } from '@/lib/icon-set/icon-set-spec';
import { CardFrame } from './CardFrame';
import { readQuestion, type ToolChoiceProps, useIsForIconSet } from './tool-choice';
import { useChoice } from './use-choice';

export function ModelCard({ toolCall, onSelect, onSkip, disabled }: ToolChoiceProps) {
  const { cards: texts } = useLanguage().t.agent;
  const isForIconSet = useIsForIconSet(toolCall);
  const { modelType = 'generation' } = toolCall.arguments;
  const series = useMemo(() => listModels(modelType, isForIconSet), [modelType, isForIconSet]);
  const [chosen, setChosen] = useChoice<string | null>(toolCall.id, () => null);
  const selected = chosen ?? getFirstChoice(modelType, isForIconSet);
  return (
    <CardFrame
      title={readQuestion(toolCall) ?? texts.selectModel}
      maxHeight={300}
      footer={
        <div className="ml-auto flex gap-2">
          {onSkip && (
            <Button onClick={onSkip} disabled={disabled}>
              {texts.cancel}
            </Button>
          )}
          <Button variant="primary" disabled={disabled || !selected} onClick={() => selected && onSelect(selected)}>
            {texts.confirm}
          </Button>
        </div>
      }
    >
      <ModelSeriesPicker series={series} selectedModel={selected ?? ''} onModelChange={setChosen} disabled={disabled} />
    </CardFrame>
  );
}

function listModels(modelType: unknown, isForIconSet: boolean): readonly ModelSeriesGroup[] {
  if (isForIconSet) {
    const fitting = [...AI_GENERATION_MODELS.values()].filter(({ id }) => isIconSetModel(id));
    return groupModelsIntoSeries(fitting, AI_GENERATION_SERIES);
  }
  switch (modelType) {
    case 'generation':
      return groupModelsIntoSeries(listCurrent(AI_GENERATION_MODELS), AI_GENERATION_SERIES);
    case 'edit':
      return groupModelsIntoSeries(listCurrent(AI_EDIT_MODELS), AI_EDIT_SERIES);
    case 'upscale':
      return groupModelsIntoSeries(listCurrent(AI_UPSCALE_MODELS), []);
    default:
      return [];
  }
}

const listCurrent = <Model extends { readonly id: string }>(models: ReadonlyMap<string, Model>): Model[] =>
  [...models.values()].filter(({ id }) => isCurrentModelId(id));

function getFirstChoice(modelType: unknown, isForIconSet: boolean): string | null {
  if (isForIconSet) return DEFAULT_ICON_SET_MODEL;
  if (modelType === 'generation') return getDefaultGenerationModelId();
  if (modelType === 'edit') return getDefaultEditModelId();
  return modelType === 'upscale' ? 'real-esrgan' : null;
}
