import { Sparkles, TriangleAlert } from 'lucide-react';
import { generateIcons, getImageCount } from '@/client/ai/generate-icons';
import type { GenerationFollower } from '@/client/ai/generation-follower';
import { Button, Ellipsis, HoverCard, HoverCardContent, HoverCardTrigger } from '@/components/ui';
import { fillPlaceholders, useLanguage } from '@/i18n';
import type { AiGenerationModel } from '@/lib/ai/model-types';
import { getGenerationPrice } from '@/lib/ai/prices';
import { useCreditsStore } from '@/stores/credits';
import { useGeneratorStore } from '@/stores/generator';
import { useCardAbovePrompt } from '../use-card-above-prompt';
import { GenerationCostCard } from './GenerationCostCard';
import { describeImageCount, generationCostText } from './generation-cost';

export interface GenerateButtonProps {
  readonly disabled: boolean;
  readonly isEmailVerified: boolean;
  readonly follower: GenerationFollower;
  readonly model: AiGenerationModel | undefined;
  readonly areModelsLoading: boolean;
  readonly realtimeSearching: boolean;
  /** Set when there is no room for the button's label. */
  readonly isNarrow: boolean;
  readonly onOpenCreditsDialog: () => void;
}

/** The id of the hint beside the button. */
export const GENERATE_HINT_ID = 'app-icon-hint';

/** The button with its price, and a hint beside it: the number of images, or what is missing. */
export function GenerateButton({
  disabled,
  isEmailVerified,
  follower,
  model,
  areModelsLoading,
  realtimeSearching,
  isNarrow,
  onOpenCreditsDialog,
}: GenerateButtonProps) {
  const { ai, errors } = useLanguage().t;
  const isDescribed = useGeneratorStore((state) => state.description.trim() !== '');
  const hasStyle = useGeneratorStore((state) => state.selectedStyle !== null);
  const isGenerating = useGeneratorStore((state) => state.isGenerating);
  const isOnCooldown = useGeneratorStore((state) => state.isOnCooldown);
  const imageCount = useGeneratorStore(getImageCount);
  const megapixels = useGeneratorStore((state) => state.referenceImageMegapixels);
  const isBalanceTooLow = useCreditsStore(({ balance }) => balance !== null && balance <= 0);
  const isBalanceLoading = useCreditsStore((state) => state.isLoading);

  const canGenerate = !disabled && !areModelsLoading && !isOnCooldown && isDescribed && hasStyle && model;
  const price = model && generationCostText(model, imageCount, megapixels);
  const generate = async () => {
    if (!model) return;
    const tooManyReferences = fillPlaceholders(ai.settings.maxReferencesReachedDesc, { max: model.maxReferenceImages });
    const texts = { ...errors, ...ai.errors, tooManyReferences };
    await generateIcons({
      follower,
      model,
      realtimeSearching,
      price: getGenerationPrice(model, imageCount, megapixels),
      onOpenCreditsDialog,
      texts,
    });
  };
  const { trigger, isHovered, hover, promptHeight } = useCardAbovePrompt();
  // The error banner is shown in the same place as the cost card.
  const hasError = useGeneratorStore((state) => state.error !== null);
  return (
    <>
      <span id={GENERATE_HINT_ID} className="contents">
        <Hint isBalanceTooLow={isBalanceTooLow} isStyleMissing={isDescribed && !hasStyle} imageCount={imageCount} />
      </span>
      <HoverCard openDelay={200} open={isHovered} onOpenChange={hover}>
        <HoverCardTrigger asChild>
          <span ref={trigger} className="ml-auto shrink-0">
            <Button
              variant={isBalanceTooLow ? 'secondary' : 'tonal'}
              aria-label={ai.generate}
              icon={<Sparkles />}
              price={isBalanceTooLow ? undefined : price}
              busy={isGenerating || (Boolean(canGenerate) && isBalanceLoading)}
              disabled={!canGenerate && !isGenerating}
              onClick={generate}
            >
              {!isNarrow && ai.generate}
            </Button>
          </span>
        </HoverCardTrigger>
        {!hasError && (
          <HoverCardContent side="top" align="end" sideOffset={promptHeight + 4}>
            <GenerationCostCard isEmailVerified={isEmailVerified} model={model} imageCount={imageCount} price={price} />
          </HoverCardContent>
        )}
      </HoverCard>
    </>
  );
}

interface HintProps {
  readonly isBalanceTooLow: boolean;
  readonly isStyleMissing: boolean;
  readonly imageCount: number;
}

function Hint({ isBalanceTooLow, isStyleMissing, imageCount }: HintProps) {
  const { ai, upscale } = useLanguage().t;
  if (isBalanceTooLow) {
    return (
      <>
        <TriangleAlert className="ml-0.5 size-4 shrink-0 text-warning" />
        <Ellipsis className="text-warning">{upscale.errors.insufficientCredits}</Ellipsis>
      </>
    );
  }
  if (isStyleMissing) return <Ellipsis className="pl-0.5 text-fg">{ai.errors.selectStyle}</Ellipsis>;
  return <Ellipsis className="pl-0.5 text-fg-muted">{describeImageCount(imageCount, ai.hoverCard.images)}</Ellipsis>;
}
