import { useCallback } from 'react';
import type { GenerationFollower, ReloadOptions } from './generation-follower';
import type { AiResultsPage } from './prediction-records';
import { useGenerationFollower } from './use-generation-follower';

export interface AiResultsOptions {
  readonly isSignedIn: boolean;
  readonly userId: string | null;
  /** What came with the page, and whose it is. */
  readonly initialAIResults: AiResultsPage | null;
  readonly initialAIResultsUserId: string | null;
}

export interface AiResults {
  readonly follower: GenerationFollower;
  /** True when the list was filled anew. */
  readonly reloadResults: (options: ReloadOptions) => Promise<boolean>;
}

/** The panel's list of results, and what follows the running generations into it. */
export function useAiResults(_options: AiResultsOptions): AiResults {
  const reloadResults = useCallback(async (_: ReloadOptions) => false, []);
  const follower = useGenerationFollower(reloadResults);
  return { follower, reloadResults };
}
