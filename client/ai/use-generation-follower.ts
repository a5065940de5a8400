import { useEffect, useRef, useState } from 'react';
import { getDesktopBridge } from '@/desktop/bridge/client.page';
import { useAIWebSocket } from './AIWebSocketProvider';
import { GenerationFollower, type GenerationFollowerOptions } from './generation-follower';

/** The panel's follower, which also receives the jobs queued by external agents. */
export function useGenerationFollower(reloadResults: GenerationFollowerOptions['reloadResults']): GenerationFollower {
  const jobs = useAIWebSocket();
  const latestReload = useRef(reloadResults);
  useEffect(() => {
    latestReload.current = reloadResults;
  });
  const [follower] = useState(
    () => new GenerationFollower({ jobs, reloadResults: (options) => latestReload.current(options) }),
  );
  useEffect(() => getDesktopBridge()?.mcp.onAIQueued((event) => follower.handleMcpQueuedGeneration(event)), [follower]);
  return follower;
}
