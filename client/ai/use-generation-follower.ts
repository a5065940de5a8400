import { useEffect, useRef, useState } from 'react';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { useGeneratorStore } from '@/stores/generator';
import { useAIWebSocket } from './AIWebSocketProvider';
import { GenerationFollower, type GenerationFollowerOptions } from './generation-follower';
import { PredictionPoller } from './prediction-poller';

/** The panel's follower. It hears from the socket, from polls while that is away, and from outside agents. */
export function useGenerationFollower(reloadResults: GenerationFollowerOptions['reloadResults']): GenerationFollower {
  const { useFallbackPolling: isSocketAway, ...jobs } = useAIWebSocket();
  const activePredictions = useGeneratorStore((state) => state.activePredictions);
  const latestReload = useRef(reloadResults);
  useEffect(() => {
    latestReload.current = reloadResults;
  });
  const [{ follower, poller }] = useState(() => {
    const created = new GenerationFollower({ jobs, reloadResults: (options) => latestReload.current(options) });
    return { follower: created, poller: createPoller(created) };
  });

  useEffect(() => {
    if (isSocketAway && activePredictions.length > 0) {
      poller.start(Math.min(...activePredictions.map(({ startTime }) => startTime)));
    } else {
      poller.stop();
    }
  }, [poller, isSocketAway, activePredictions]);
  useEffect(() => () => poller.stop(), [poller]);
  useEffect(() => getDesktopBridge()?.mcp.onAIQueued((event) => follower.handleMcpQueuedGeneration(event)), [follower]);
  return follower;
}

const createPoller = (follower: GenerationFollower) =>
  new PredictionPoller({
    getPredictionIds: () => useGeneratorStore.getState().activePredictions.map(({ predictionId }) => predictionId),
    onRecord: (record) => follower.handlePredictionRecord(record),
  });
