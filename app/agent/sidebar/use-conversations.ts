import { useEffect, useRef, useState } from 'react';
import { useStableCallback } from '@/components/ui';
import { DEFAULT_AGENT_PREVIEW_STATE } from '@/lib/agent/preview-state';
import { replayAgentPreviewTools } from '@/lib/agent/preview-tools';
import { useAgentStore } from '@/stores/agent';
import { useAgentChatState } from '../chat/chat-state';
import { selectImage } from '../chat/material-groups';
import { deleteConversation, fetchConversation } from './load-conversation';

export interface ConversationActions {
  /** Set while the agent is responding or waiting for an answer, which leaving the conversation would interrupt. */
  readonly isBusy: boolean;
  /** The id of the conversation that couldn't be opened. */
  readonly failedId: string | null;
  readonly hasDeletionFailed: boolean;
  readonly startNew: () => void;
  readonly open: (id: string) => Promise<void>;
  readonly remove: (id: string) => Promise<void>;
}

const store = useAgentStore.getState;

/** `onShown` is called once another conversation is shown. */
export function useConversations(userId: string, loadFailure: string, onShown: () => void): ConversationActions {
  const [failedId, setFailedId] = useState<string | null>(null);
  const [hasDeletionFailed, setHasDeletionFailed] = useState(false);
  const newestLoad = useRef<AbortController>(null);
  useEffect(() => () => newestLoad.current?.abort(), []);

  // A question that can't be answered, due to the daily limit or a failure, must not lock the user in.
  const hasDailyLimit = useAgentChatState(({ dailyLimit }) => dailyLimit !== null);
  const isBusy = useAgentStore(({ isStreaming, pendingCardToolCall, messages }) => {
    const hasFailed = messages.at(-1)?.metadata?.uiVariant === 'error';
    return isStreaming || (pendingCardToolCall !== null && !hasDailyLimit && !hasFailed);
  });

  const leaveCurrent = () => {
    newestLoad.current?.abort();
    store().resetConversation();
    setFailedId(null);
    setHasDeletionFailed(false);
  };

  const startNew = useStableCallback(() => {
    if (isBusy) return;
    leaveCurrent();
    onShown();
  });

  const open = useStableCallback(async (id: string) => {
    if (isBusy || (id === store().currentConversationId && id !== failedId)) return;
    leaveCurrent();
    const controller = new AbortController();
    newestLoad.current = controller;
    // Set before the id, so that subscribers to the id already see the conversation as loading.
    store().setMessagesLoading(true);
    store().setMaterialsLoading(true);
    store().setCurrentConversationId(id);
    const { conversationEpoch } = store();
    const isCurrent = () => !controller.signal.aborted && store().conversationEpoch === conversationEpoch;
    try {
      const { messages, materialGroups } = await fetchConversation(id, userId, controller.signal);
      if (!isCurrent()) return;
      store().setMessages(messages);
      store().setPreviewState(replayAgentPreviewTools(messages));
      store().setMaterialGroups(materialGroups);
      selectImage(null);
      onShown();
    } catch (error) {
      if (!isCurrent()) return;
      console.error('[Agent] Failed to load conversation:', error);
      setFailedId(id);
      store().setError(loadFailure);
      store().setMessages([]);
      store().setMaterialGroups([]);
      store().setPreviewState(DEFAULT_AGENT_PREVIEW_STATE);
    } finally {
      if (isCurrent()) {
        store().setMessagesLoading(false);
        store().setMaterialsLoading(false);
      }
    }
  });

  const remove = useStableCallback(async (id: string) => {
    if (isBusy) return;
    const { conversationEpoch } = store();
    setHasDeletionFailed(false);
    try {
      await deleteConversation(id, userId);
      // The deletion counts even if another conversation has been opened in the meantime.
      if (id === store().currentConversationId) leaveCurrent();
      store().removeConversation(id);
    } catch (error) {
      if (store().conversationEpoch !== conversationEpoch) return;
      console.error('[Agent] Failed to delete conversation:', error);
      setHasDeletionFailed(true);
    }
  });

  return { isBusy, failedId, hasDeletionFailed, startNew, open, remove };
}
