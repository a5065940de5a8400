import { AiQueueRefusal } from '@/client/ai/queue-job';
import { describeError, isConnectionLoss } from '@/lib/utils/describe-error';
import { toText } from '@/lib/utils/records';
import { toast } from '@/stores/toast';

export interface EditRefusalTexts {
  readonly concurrentJobLimit: string;
  readonly concurrentJobLimitMessage: string;
  /** For requests that got no response. */
  readonly network: string;
}

/** Returns the message above the prompt. Some refusals also open a toast or the credits dialog. */
export function handleEditRefusal(error: unknown, texts: EditRefusalTexts, onOpenCreditsDialog: () => void): string {
  if (!(error instanceof AiQueueRefusal)) return isConnectionLoss(error) ? texts.network : describeError(error);
  const message = toText(error.data.message);
  if (error.maxConcurrentJobs !== null) {
    toast({
      title: texts.concurrentJobLimit,
      description: texts.concurrentJobLimitMessage.replace('{max}', String(error.maxConcurrentJobs)),
      variant: 'destructive',
    });
    return message || 'Concurrent job limit reached';
  }
  if (!error.isBalanceTooLow) return error.message;
  onOpenCreditsDialog();
  const isExplained = Boolean(message || error.data.error);
  return message || (isExplained ? error.message : 'Insufficient credits');
}
