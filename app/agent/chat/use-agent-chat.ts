/*
 * Ties a chat engine to the life of a component. The engine is created on the first render,
 * started by an effect, and asked to poll for its jobs only while the socket provider counts open
 * predictions.
 */
import { useEffect, useState } from 'react';
import { useAIWebSocket } from '@/client/ai/AIWebSocketProvider';
import { useStableCallback } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { PageSession } from '@/stores/session';
import { AgentChatEngine } from './chat-engine';
import { startAgentChat } from './start-chat';

const POLL_MS = 15_000;
/** Used while the service can't push updates. */
const FALLBACK_POLL_MS = 3000;

/** Creates the chat engine of a session, and runs it while the component is mounted. */
export function useAgentChat(session: PageSession, agentAuthToken: string): AgentChatEngine {
  const { registerPrediction, unregisterPrediction, predictionCount, useFallbackPolling } = useAIWebSocket();
  const { language, t } = useLanguage();
  // The engine keeps this function, so it is a getter: plain values would stay in the language of
  // the first render.
  const getTexts = useStableCallback(() => ({
    language,
    imageUnavailable: t.agent.chat.imageUnavailable,
    sendFailed: t.agent.errors.sendFailed,
  }));
  // The initializer runs once per mount. A later change of session or token doesn't reach the
  // engine.
  const [engine] = useState(
    () =>
      new AgentChatEngine({
        userId: session.user.id,
        agentAuthToken,
        registry: { registerPrediction, unregisterPrediction },
        getTexts,
      }),
  );
  useEffect(() => startAgentChat(engine), [engine]);

  // As a boolean, it doesn't restart the polling when the count goes from 1 to 2.
  const hasPendingJobs = predictionCount > 0;
  useEffect(
    () =>
      hasPendingJobs ? engine.dispatcher.jobs.startPolling(useFallbackPolling ? FALLBACK_POLL_MS : POLL_MS) : undefined,
    [engine, hasPendingJobs, useFallbackPolling],
  );
  return engine;
}
