import { Scissors } from 'lucide-react';
import { useStore } from 'zustand';
import type { ToolModels } from '@/client/ai/use-tool-models';
import { Notice, Section } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { AiSegmentationModel } from '@/lib/ai/model-types';
import { ModelCard } from '../../models/ModelCard';
import { EditTools } from '../EditFrame';
import { LayerCount } from './LayerCount';
import { SegmentButton } from './SegmentButton';
import type { Segmentation } from './segmentation';

export interface SegmentToolsProps {
  readonly segmentation: Segmentation;
  readonly models: ToolModels<'segmentation'> & { readonly model: AiSegmentationModel };
  readonly numLayers: number;
  readonly onSubmit: () => void;
  readonly onOpenCreditsDialog: () => void;
}

/** Shown until the image has layers: the model, the number of layers, and the price. */
export function ConfigTools({
  segmentation,
  models: { models, model, selectModel },
  numLayers,
  onSubmit,
  onOpenCreditsDialog,
}: SegmentToolsProps) {
  const t = useLanguage().t.segment;
  const { step, error, isSubmitting, isHistoryLoading } = useStore(segmentation.store);
  const isProcessing = step === 'processing';
  const isBusy = isProcessing || isSubmitting;
  return (
    <EditTools
      footer={
        <>
          {error && <Notice>{error}</Notice>}
          <SegmentButton
            model={model}
            numLayers={numLayers}
            hidesCost={error !== null}
            size="action"
            icon={<Scissors />}
            busy={isBusy}
            disabled={isHistoryLoading} // earlier layers may still be loading, and mustn't be paid for twice
            onClick={onSubmit}
            onOpenCreditsDialog={onOpenCreditsDialog}
          >
            {isBusy ? t.segmenting : t.segment}
          </SegmentButton>
        </>
      }
    >
      <Section title={t.model}>
        <div className="flex flex-col gap-1.5">
          {models.map(({ id, name, description }) => (
            <ModelCard
              key={id}
              name={name}
              description={description}
              isSelected={id === model.id}
              disabled={isProcessing}
              onSelect={() => selectModel(id)}
            />
          ))}
        </div>
      </Section>
      <LayerCount
        title={t.maxLayers}
        model={model}
        value={numLayers}
        disabled={isProcessing}
        onChange={segmentation.setNumLayers}
      />
    </EditTools>
  );
}
