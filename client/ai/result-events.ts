/** Dispatched on the window when there are new AI results, so that lists of them reload. */
export const AI_RESULTS_UPDATED_EVENT = 'ai-results-updated';

export interface AiResultsUpdate {
  /** The service's id of the image to select. */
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
