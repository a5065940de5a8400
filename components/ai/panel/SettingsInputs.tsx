import { useId, useState } from 'react';
import { getLargestBatch } from '@/client/ai/generate-icons';
import {
  loadVariantPreferences,
  saveGenerationSettings,
  saveVariantPreferences,
} from '@/client/ai/generation-settings';
import { Label, Slider, Switch } from '@/components/ui';
import { fillPlaceholders, useLabelTexts, useLanguage } from '@/i18n';
import { getDefaultGenerationModelId } from '@/lib/ai/default-models';
import { AI_GENERATION_SERIES } from '@/lib/ai/model-series';
import { groupModelsIntoSeries } from '@/lib/ai/model-series-groups';
import type { AiGenerationModel } from '@/lib/ai/model-types';
import { useGeneratorStore } from '@/stores/generator';
import { useSessionUserId } from '@/stores/session';
import { ModelSeriesSelect } from '../models/ModelSeriesSelect';
import { ReferenceInputs, type ReferenceInputsProps } from './ReferenceInputs';

export interface SettingsInputsProps extends Pick<ReferenceInputsProps, 'onOpenLibrary'> {
  readonly isSignedIn: boolean;
  readonly models: readonly AiGenerationModel[];
  readonly model: AiGenerationModel | undefined;
  readonly realtimeSearching: boolean;
  readonly onRealtimeSearchingChange: (isOn: boolean) => void;
}

export function SettingsInputs({ isSignedIn, models, model, onOpenLibrary, ...searching }: SettingsInputsProps) {
  const userId = useSessionUserId();
  return (
    <div className="flex flex-col gap-3">
      <ModelChoice key={userId} isSignedIn={isSignedIn} models={models} />
      {model?.supportsRealtimeSearching && <ModelOptions {...searching} />}
      <BatchSize isSignedIn={isSignedIn} />
      {model?.supportsReferenceImages && <ReferenceInputs model={model} onOpenLibrary={onOpenLibrary} />}
    </div>
  );
}

function ModelChoice({ isSignedIn, models }: Pick<SettingsInputsProps, 'isSignedIn' | 'models'>) {
  const { aiModel } = useLanguage().t.ai.settings;
  const selectedModel = useGeneratorStore((state) => state.selectedModel);
  const [preferences, setPreferences] = useState(loadVariantPreferences);
  const change = (preferredModel: string) => {
    useGeneratorStore.getState().setSelectedModel(preferredModel);
    saveGenerationSettings(isSignedIn, { preferredModel });
  };
  const remember = (seriesId: string, modelId: string) => {
    const next = { ...preferences, [seriesId]: modelId };
    setPreferences(next);
    saveVariantPreferences(next);
  };
  return (
    <div>
      <div className="mb-1 text-fg-muted">{aiModel}</div>
      <ModelSeriesSelect
        label={aiModel}
        sideOffset={26}
        series={groupModelsIntoSeries(models, AI_GENERATION_SERIES)}
        selectedModel={selectedModel}
        defaultModel={getDefaultGenerationModelId()}
        onModelChange={change}
        seriesVariantPreferences={preferences}
        onSeriesVariantChange={remember}
      />
    </div>
  );
}

function ModelOptions({
  realtimeSearching,
  onRealtimeSearchingChange,
}: Pick<SettingsInputsProps, 'realtimeSearching' | 'onRealtimeSearchingChange'>) {
  const t = useLanguage().t.ai.settings;
  const id = useId();
  return (
    <div>
      <div className="mb-1 text-fg-muted">{t.modelOptions}</div>
      <div className="flex items-center justify-between gap-3">
        <Label htmlFor={id} className="font-medium text-fg">
          {t.realtimeSearching}
        </Label>
        <Switch id={id} checked={realtimeSearching} onCheckedChange={onRealtimeSearchingChange} />
      </div>
      <p className="text-fg-muted text-meta">{t.realtimeSearchingDesc}</p>
    </div>
  );
}

function BatchSize({ isSignedIn }: Pick<SettingsInputsProps, 'isSignedIn'>) {
  const { batchSize: label } = useLanguage().t.ai.settings;
  const { oneImage, images } = useLabelTexts();
  const batchSize = useGeneratorStore((state) => state.batchSize);
  const maxBatchSize = useGeneratorStore((state) => state.maxBatchSize);
  const largest = getLargestBatch({ maxBatchSize });
  return (
    <div className="flex items-center gap-3">
      <span className="mr-auto shrink-0 text-fg-muted">{label}</span>
      <span className="shrink-0 text-fg-muted text-meta">{oneImage}</span>
      <Slider
        label={label}
        min={1}
        max={largest}
        neutral={1}
        value={batchSize}
        disabled={largest <= 1}
        warning={batchSize > maxBatchSize}
        className="max-w-32"
        onValueChange={useGeneratorStore.getState().setBatchSize}
        onValueCommit={(size) => saveGenerationSettings(isSignedIn, { batchSize: size })}
      />
      <span className="shrink-0 text-fg-muted text-meta">{fillPlaceholders(images, { count: largest })}</span>
    </div>
  );
}
