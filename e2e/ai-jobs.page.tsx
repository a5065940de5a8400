// Replaces the panels in a test: follows jobs in the application's own page, and records their updates.
import { createRoot } from 'react-dom/client';
import { captureAccount } from '@/client/account/account-scope';
import { desktopStatusToSession } from '@/client/account/desktop-session';
import { AIWebSocketProvider, type AIWebSocketValue, useAIWebSocket } from '@/client/ai/AIWebSocketProvider';
import type { AiJobUpdate } from '@/client/ai/job-updates';
import { parseAiQueueResponse, placeAiOrder } from '@/client/ai/queue-job';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { useSessionStore } from '@/stores/session';

let jobs: AIWebSocketValue;
const updates: AiJobUpdate[] = [];

function Probe() {
  jobs = useAIWebSocket();
  return null;
}

createRoot(document.createElement('div')).render(
  <AIWebSocketProvider>
    <Probe />
  </AIWebSocketProvider>,
);

/** Resolves to the prediction's id. */
export async function followNewJob(): Promise<string | undefined> {
  const status = await getDesktopBridge()?.app.getStatus();
  if (status) useSessionStore.getState().setSession(desktopStatusToSession(status));
  const { data } = await placeAiOrder({
    path: '/api/ai/queue',
    account: captureAccount(),
    choice: {},
    createBody: () => ({ prompt: 'A rocket' }),
  });
  const { jobId, predictionIds } = parseAiQueueResponse(data);
  const [predictionId] = predictionIds;
  if (predictionId) {
    jobs.registerPrediction({
      predictionId,
      jobId,
      source: 'generator',
      onUpdate: (update) => {
        updates.push(update);
        if (update.status !== 'pending' && update.status !== 'processing') jobs.unregisterPrediction(predictionId);
      },
    });
  }
  return predictionId;
}

export const read = () => ({
  isConnected: jobs.isConnected,
  hasToPoll: jobs.useFallbackPolling,
  ends: updates.filter(({ status }) => status !== 'pending' && status !== 'processing'),
});
