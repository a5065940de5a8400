import type { AiGenerationModel } from '@/lib/ai/model-types';
import { useCreditsStore } from '@/stores/credits';
import { useGeneratorStore } from '@/stores/generator';
import { captureAccount } from '../account/account-scope';
import type { GenerationFollower } from './generation-follower';
import { describeQueueError, type QueueErrorTexts } from './queue-job';

export interface GenerateOptions {
  readonly follower: {
    readonly queueGeneration: (...args: Parameters<GenerationFollower['queueGeneration']>) => Promise<unknown>;
  };
  readonly model: AiGenerationModel;
  readonly realtimeSearching: boolean;
  /** On the button, in hundredths of a credit. */
  readonly price: number;
  readonly onOpenCreditsDialog: () => void;
  readonly texts: QueueErrorTexts & {
    readonly enterDescription: string;
    readonly selectStyle: string;
    /** When the session is refused, or the keyring keeps it. */
    readonly unauthorized: string;
    /** When more are chosen than the model takes. */
    readonly tooManyReferences: string;
  };
}

/** Asks for new icons with what the user has entered. What is missing stands in the store's `error` afterwards. */
export async function generateIcons(options: GenerateOptions): Promise<void> {
  const { follower, model, realtimeSearching, price, onOpenCreditsDialog, texts } = options;
  const {
    setError,
    description,
    selectedStyle,
    maxBatchSize,
    selectedReferences: chosen,
  } = useGeneratorStore.getState();
  setError(null);
  if (!description.trim()) return setError(texts.enterDescription);
  if (!selectedStyle) return setError(texts.selectStyle);
  const { supportsReferenceImages, maxReferenceImages = Number.POSITIVE_INFINITY } = model;
  // With a model that takes none, nobody sees what was chosen for another, nor could remove it.
  const takesReferences = supportsReferenceImages && maxReferenceImages > 0;
  if (takesReferences && chosen.length > maxReferenceImages) return setError(texts.tooManyReferences);

  const account = captureAccount();
  // Credits may have been bought on another device, and one failed read says nothing.
  if (!useCreditsStore.getState().balance) await useCreditsStore.getState().fetchBalance();
  if (!account.isCurrent()) return;
  const { balance, error } = useCreditsStore.getState();
  if (balance === null) return setError(error ? describeQueueError(error, texts) : texts.unauthorized);
  if (balance <= 0 || maxBatchSize === 0) return onOpenCreditsDialog();

  const { selectedUsage, selectedSubUsage, selectedReferences } = useGeneratorStore.getState();
  const refusal = await follower.queueGeneration(
    {
      description,
      style: selectedStyle,
      usage: selectedUsage,
      subUsage: selectedSubUsage,
      model,
      numImages: getImageCount(useGeneratorStore.getState()),
      references: takesReferences ? selectedReferences : [],
      realtimeSearching,
      price,
    },
    texts,
  );
  if (refusal === 'balance-too-low' && account.isCurrent()) onOpenCreditsDialog();
}

interface BatchSizes {
  readonly batchSize: number;
  readonly maxBatchSize: number;
}

export const getLargestBatch = ({ maxBatchSize }: Pick<BatchSizes, 'maxBatchSize'>): number =>
  Math.max(1, maxBatchSize);

/** How many images the next click asks for. */
export const getImageCount = (sizes: BatchSizes): number => Math.min(sizes.batchSize, getLargestBatch(sizes));
