import { useEffect } from 'react';
import { universalFetch } from '@/desktop/bridge/universal-fetch.page';
import { type AiGeneratorResult, useGeneratorStore } from '@/stores/generator';
import { onSessionUserChange } from '@/stores/session';
import { captureAccount } from '../account/account-scope';
import { buildFailedJobCards, buildRestoredPredictions, createPlaceholderCard } from './generation-cards';
import type { GenerationFollower, ReloadOptions } from './generation-follower';
import { type AiResultsPage, parseAiResultsPage } from './prediction-records';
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
  /** False when the list couldn't be read. */
  readonly reloadResults: (options: ReloadOptions) => Promise<boolean>;
}

const FIRST_PAGE = '/api/ai/results?limit=24&offset=0&includeJobs=true&includeGenerationMeta=true';
const store = useGeneratorStore.getState;

/** The panel's list of results, and what follows the running generations into it. */
export function useAiResults({ userId }: AiResultsOptions): AiResults {
  const reloadResults = (options: ReloadOptions): Promise<boolean> => loadFirstPage(follower, options);
  const follower = useGenerationFollower(reloadResults);

  useEffect(() => {
    if (userId) loadFirstPage(follower, {}).catch((error) => console.error('Failed to load initial data:', error));
  }, [follower, userId]);
  useEffect(
    () =>
      onSessionUserChange(() => {
        follower.stop();
        store().resetAll(); // what is there belongs to the former user
      }),
    [follower],
  );
  return { follower, reloadResults };
}

async function loadFirstPage(follower: GenerationFollower, { selectImageId }: ReloadOptions): Promise<boolean> {
  const account = captureAccount();
  const askedAt = Date.now();
  const response = await universalFetch(FIRST_PAGE, { expectedNamespace: account.expectedNamespace });
  if (!response.ok) return false;
  const page = parseAiResultsPage(await response.json());
  if (!account.isCurrent()) return false;
  applyCloudResultsPage(follower, page, askedAt);
  if (selectImageId) store().setSelectedCandidate(selectImageId);
  return true;
}

/** Fills the list. What was queued after the page was asked for isn't in it, and stays. */
function applyCloudResultsPage(follower: GenerationFollower, page: AiResultsPage, askedAt: number): void {
  const { results, activePredictions, isGenerating } = store();
  const known = new Map(activePredictions.map((prediction) => [prediction.predictionId, prediction]));
  const running = buildRestoredPredictions(page.activePredictions ?? []).predictions.map(
    (prediction) => known.get(prediction.predictionId) ?? prediction,
  );
  const startTimes = new Map(activePredictions.map(({ skeletonId, startTime }) => [skeletonId, startTime]));
  const isNewer = ({ id, isPlaceholder }: AiGeneratorResult) => {
    const startTime = startTimes.get(id);
    return isPlaceholder && (startTime === undefined ? isGenerating : startTime >= askedAt);
  };
  const newer = results.filter(isNewer);
  const waiting = running
    .filter(({ skeletonId }) => !newer.some(({ id }) => id === skeletonId))
    .map(({ skeletonId }) => createPlaceholderCard(skeletonId));
  const images = page.results.map(({ id, url, generationMeta, editSetId, iterationIdx }) => {
    const local = results.find((card) => card.id === id);
    return { ...local, id, url, generationMeta, editSetId, iterationIdx, remoteId: id };
  });
  store().setResults([...newer, ...waiting, ...buildFailedJobCards(page), ...images]);
  store().setPagination(images.length, false, page.pagination.total);
  follower.replaceActivePredictions(running, askedAt);
}
