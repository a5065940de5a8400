// Stands in for the panels: it follows jobs in the application's own page and writes down what it hears.
import { createRoot } from 'react-dom/client';
import { AIWebSocketProvider, type AIWebSocketValue, useAIWebSocket } from '@/client/ai/AIWebSocketProvider';
import type { AiJobUpdate } from '@/client/ai/job-updates';
import { queueAiJob } from '@/client/ai/queue-job';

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

/** Gives the prediction's id. */
export async function followNewJob(): Promise<string | undefined> {
  const { jobId, predictionIds } = await queueAiJob('/api/ai/queue', { prompt: 'A rocket' });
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
