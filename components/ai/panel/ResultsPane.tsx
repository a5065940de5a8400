import { useRef } from 'react';
import type { AiResults } from '@/client/ai/use-ai-results';
import { MaterialImage } from '@/components/materials';
import { EmptyState, Skeleton, Thumbnail, useClientSize } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { AiGenerationModel } from '@/lib/ai/model-types';
import { type AiGeneratorResult, useGeneratorStore } from '@/stores/generator';
import { getMaterialGridLayout, MATERIAL_GRID_GAP } from '../result-grid';
import { useShownWidth } from './use-shown-width';

export interface ResultsPaneProps {
  readonly results: AiResults;
  /** What the next images will be made with. */
  readonly model: AiGenerationModel | undefined;
  readonly onImageGenerated: (url: string, data: Blob | null, id: string, displayName?: string | null) => void;
}

/** The generated images. In a narrow dock it is a tab, which is hidden (and 0 px wide) while another is shown. */
export function ResultsPane({ onImageGenerated }: ResultsPaneProps) {
  const { generation } = useLanguage().t.ai;
  const cards = useGeneratorStore(({ results }) => results);
  const area = useRef<HTMLDivElement>(null);
  const { height } = useClientSize(area);
  const { columns, columnWidth } = getMaterialGridLayout(useShownWidth(area) - 32);
  return (
    <div ref={area} className="min-h-0 flex-1 overflow-y-auto px-4 pb-3">
      {cards.length === 0 && (
        <EmptyState
          title={generation.readyToCreate}
          description={generation.selectStyle}
          media={height < 200 ? null : undefined}
          className="min-h-full"
        />
      )}
      <div
        className="grid justify-start"
        style={{ gridTemplateColumns: `repeat(${columns}, ${columnWidth}px)`, gap: MATERIAL_GRID_GAP }}
      >
        {cards.map((card) => (
          <Card
            key={card.id}
            card={card}
            onSelect={() => {
              useGeneratorStore.getState().setSelectedCandidate(card.id);
              onImageGenerated(card.url, null, card.remoteId ?? card.id, card.generationMeta?.userDescription);
            }}
          />
        ))}
      </div>
    </div>
  );
}

interface CardProps {
  readonly card: AiGeneratorResult;
  readonly onSelect: () => void;
}

function Card({ card, onSelect }: CardProps) {
  const { failedCard } = useLanguage().t.ai;
  if (card.isPlaceholder) return <Skeleton className="aspect-square w-full" />;
  if (!card.url) return <span className="text-destructive">{failedCard.requestFailed}</span>;
  return (
    <Thumbnail label="Result" size="fill" onClick={onSelect}>
      <MaterialImage src={card.url} alt="Result" useThumbnail hoverScale preloadFullOnHover />
    </Thumbnail>
  );
}
