import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react';
import { useStore } from 'zustand';
import { useSessionUserId } from '@/stores/session';
import { captureAccount } from '../account/account-scope';
import { AIJobConnection, type LogStep } from './job-connection';
import { createJobLink } from './job-links';
import type { PredictionRegistration } from './job-updates';
import { followOpenJobs } from './order-job';

export interface AIWebSocketValue {
  /** Updates arrive until the prediction is unregistered. Registering it a second time has no effect. */
  readonly registerPrediction: (registration: PredictionRegistration) => void;
  readonly unregisterPrediction: (predictionId: string) => void;
  readonly isConnected: boolean;
  /** Set while jobs are pending without a socket: they are then polled. */
  readonly useFallbackPolling: boolean;
  readonly reconnect: () => void;
  readonly predictionCount: number;
}

const AIWebSocketContext = createContext<AIWebSocketValue | null>(null);

export function useAIWebSocket(): AIWebSocketValue {
  const value = useContext(AIWebSocketContext);
  if (!value) throw new Error('useAIWebSocket must be used within an AIWebSocketProvider');
  return value;
}

export interface AIWebSocketProviderProps {
  readonly children: ReactNode;
  /** Writes each step to the console. */
  readonly debug?: boolean;
}

/** Follows the user's AI jobs for the components inside it. */
export function AIWebSocketProvider({ children, debug = false }: AIWebSocketProviderProps) {
  return <AIWebSocketContext value={useAIJobConnection(debug)}>{children}</AIWebSocketContext>;
}

function useAIJobConnection(debug: boolean): AIWebSocketValue {
  const [connection] = useState(() => new AIJobConnection(createJobLink(), debug ? logStep : undefined));
  const { isConnected, predictionCount } = useStore(connection.state);
  useEffect(() => {
    connection.start();
    return () => connection.stop();
  }, [connection]);
  const userId = useSessionUserId();
  useEffect(() => {
    if (userId) void followOpenJobs(connection, captureAccount());
  }, [connection, userId]);
  return useMemo(
    () => ({
      registerPrediction: connection.registerPrediction,
      unregisterPrediction: connection.unregisterPrediction,
      reconnect: connection.reconnect,
      isConnected,
      useFallbackPolling: predictionCount > 0 && !isConnected,
      predictionCount,
    }),
    [connection, isConnected, predictionCount],
  );
}

const logStep: LogStep = (tag, step) => console.log(`[${tag} ${new Date().toISOString().slice(11, 23)}]`, step);
