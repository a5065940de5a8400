import { fetchJsonWithChecksum } from '@/desktop/bridge/fetch-json-with-checksum.page';
import { toUserNamespace } from '@/desktop/shared/status';
import { isRecord } from '@/lib/utils/records';
import { describeRefusal } from '../answers';
import { announceIconSetJob } from '../iconset-events';
import type { IconSetSheet } from '../sheets';
import { createReplacementSpec } from '../tools/regenerate-item';
import { getDescription } from '../tools/revise';
import { handleIconSetQueueReply, type ReplyTexts } from './queue-replies';
import type { WorkspaceSession } from './session';

export interface IconRegeneration {
  readonly sheet: IconSetSheet;
  /** The icon's place in the sheet. */
  readonly index: number;
  readonly model: string;
  /** In hundredths of a credit. */
  readonly price: number;
  readonly texts: ReplyTexts;
}

/**
 * Orders a new picture of one icon. Who tries again after a lost answer sends the same key, and pays once; a refusal
 * makes the next try a new order.
 */
export async function regenerateIconSetItem(session: WorkspaceSession, order: IconRegeneration): Promise<void> {
  const { userId, store, requestIds, lifetime } = session;
  const { signal } = lifetime;
  const { openSet } = store.getState();
  if (!userId || !openSet || signal.aborted || session.isRegenerating) return;
  const { sheet, index, model, price, texts } = order;
  const cell = `${sheet.id}:${index}`;
  const requestId = requestIds.get(cell) ?? crypto.randomUUID();
  requestIds.set(cell, requestId);
  session.isRegenerating = true;
  try {
    const response = await fetchJsonWithChecksum('/api/ai/queue', {
      method: 'POST',
      body: {
        prompt: getDescription(sheet),
        userDescription: sheet.generationMeta.userDescription,
        model,
        numImages: 1,
        maxCredits: price,
        requestId,
        iconSet: createReplacementSpec(sheet, openSet.sheets, index, { model }),
      },
      signal,
      expectedNamespace: toUserNamespace(userId),
    });
    const read: unknown = await response.json().catch((error: unknown) => {
      if (response.ok) throw error;
    });
    signal.throwIfAborted();
    const answer = isRecord(read) ? read : {};
    requestIds.delete(cell);
    const { jobId } = answer;
    if (response.ok && typeof jobId === 'string') {
      const job = { jobId, sourceId: sheet.id, index };
      store.setState(({ replacementJobs }) => ({ replacementJobs: [...replacementJobs, job] }));
      announceIconSetJob(jobId, userId);
    }
    handleIconSetQueueReply(session, { response, answer, model, texts });
    if (!response.ok) throw new Error(describeRefusal(response, answer));
  } finally {
    session.isRegenerating = false;
  }
}
