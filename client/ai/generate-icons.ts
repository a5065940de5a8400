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
  /** As shown on the button, in hundredths of a credit. */
  readonly price: number;
  readonly onOpenCreditsDialog: () => void;
  readonly texts: QueueErrorTexts & {
    readonly enterDescription: string;
    readonly selectStyle: string;
    /** Shown when the session is refused, or locked in the keyring. */
    readonly unauthorized: string;
    /** Shown when more references are chosen than the model takes. */
    readonly tooManyReferences: string;
  };
}

/** Orders icons with the user's current input. Problems are reported in the store's `error`. */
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
  // References chosen for another model are hidden when this one takes none, so they mustn't block the order.
  const takesReferences = supportsReferenceImages && maxReferenceImages > 0;
  if (takesReferences && chosen.length > maxReferenceImages) return setError(texts.tooManyReferences);

  const account = captureAccount();
  // Credits may have been bought on another device, or the last request for the balance may have failed.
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

/** The number of images that the next click orders. */
export const getImageCount = (sizes: BatchSizes): number => Math.min(sizes.batchSize, getLargestBatch(sizes));
