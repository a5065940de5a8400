/** The socket that reports the progress of AI jobs, and its messages. */

export type AiJobSocketPhase = 'idle' | 'connecting' | 'connected' | 'closed' | 'failed';

export interface AiJobSocketState {
  readonly phase: AiJobSocketPhase;
  readonly message?: string;
  readonly attempt?: number;
  readonly canFallback?: boolean;
  readonly updatedAt: number;
}

export type AiJobPredictionMessageType =
  'prediction_processing' | 'prediction_completed' | 'prediction_failed' | 'prediction_censored';

export interface AiJobPredictionMessage {
  readonly type: AiJobPredictionMessageType;
  readonly predictionId?: string;
  readonly status?: string;
  readonly imageId?: string | null;
  readonly imageUrl?: string | null;
  readonly lastError?: string | null;
  readonly timestamp?: number;
}

/** Passed on to pages as received from the service. */
export type AiJobServerMessage =
  | { readonly type: 'pong' }
  | { readonly type: 'subscribed' | 'unsubscribed'; readonly predictionIds: readonly string[] }
  | { readonly type: 'error'; readonly message: string }
  | AiJobPredictionMessage;

export type AiJobClientMessage =
  | { readonly type: 'subscribe'; readonly predictionIds: readonly string[]; readonly tabId: string }
  | { readonly type: 'unsubscribe'; readonly predictionIds: readonly string[] }
  | { readonly type: 'ping' };
