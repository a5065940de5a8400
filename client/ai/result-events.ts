/** Lists of AI results hear through the window when there is a new one. */
export const AI_RESULTS_UPDATED_EVENT = 'ai-results-updated';

export interface AiResultsUpdate {
  /** The service's id of an image that is to be chosen. */
  readonly selectImageId?: string;
}

declare global {
  interface WindowEventMap {
    [AI_RESULTS_UPDATED_EVENT]: CustomEvent<AiResultsUpdate | null>;
  }
}

export function dispatchAiResultsUpdated(update: AiResultsUpdate | null = null): void {
  window.dispatchEvent(new CustomEvent(AI_RESULTS_UPDATED_EVENT, { detail: update }));
}
