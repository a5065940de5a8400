import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { loadIconSetSheets } from '@/client/iconset/load-sheets';
import { getIconSetCollectionId, type IconSetSheet } from '@/client/iconset/sheets';
import type { IconSetGeneration } from '@/client/iconset/use-icon-set-generation-runner';
import { loadIconSetLibrary } from '@/client/iconset/workspace/load-library';
import {
  followResumedSet,
  handleIconSetQueueReply,
  loadIconSetBalance,
} from '@/client/iconset/workspace/queue-replies';
import { selectIconSet, type WorkspaceSession } from '@/client/iconset/workspace/session';
import { isIconSetModel, pickIconSetModel } from '@/lib/icon-set/icon-set-models';
import { describeError } from '@/lib/utils/describe-error';
import { useCreditsStore } from '@/stores/credits';
import { FormBackup, useFormBackup } from '@/stores/form-backup';
import { useIconSetTexts } from '../use-icon-set-texts';
import {
  calculatePrice,
  clearBrief,
  createBrief,
  createBriefSpec,
  getModelPrice,
  type IconSetBrief,
  reuseBrief,
} from './brief';

export interface SetGeneratorActions {
  readonly onSignIn: () => void;
  readonly onCredits: () => void;
}

/** The description that a guest wrote before signing in. The user's workspace starts with it. */
let guestBrief: IconSetBrief | null = null;

const briefBackup = new FormBackup<IconSetBrief>();

/** The description of the next set, its price, and the function that starts or resumes its generation. */
export function useSetGenerator(
  session: WorkspaceSession,
  runner: IconSetGeneration,
  { onSignIn, onCredits }: SetGeneratorActions,
) {
  const t = useIconSetTexts();
  const { userId, store } = session;
  const { plan } = runner;
  const [draft, setDraft] = useState(
    () => (userId && !plan && (guestBrief ?? briefBackup.find())) || createBrief(plan),
  );
  // The plan may be an agent's, or that of an earlier set whose last sheet has failed.
  const brief = plan ? createBrief(plan) : draft;
  useFormBackup(briefBackup, () => draft);
  useEffect(() => {
    guestBrief = userId ? null : draft;
  }, [userId, draft]);
  // A set that was found after startup, or left by another tab, can be resumed: the form shows its description.
  const { recovered } = runner;
  useEffect(() => {
    if (recovered) setDraft(createBrief(recovered));
  }, [recovered]);
  const { models, areModelsLoading, isBalanceFresh } = useStore(store);
  const credits = useCreditsStore();
  const balance = userId && isBalanceFresh ? credits.balance : null;

  const model = pickIconSetModel(
    models.map(({ id }) => id),
    brief.outputFormat,
    brief.model,
  );
  const spec = createBriefSpec(brief, model);
  const sheetPrice = getModelPrice(models, model);
  const price = calculatePrice({ plan, spec, sheetPrice, balance });
  const showMessage = (message: string | null) => store.setState({ message });

  const startIconSetGeneration = () => {
    if (!userId) return onSignIn();
    if (areModelsLoading || runner.running || balance === null || sheetPrice === null) return;
    if (price.shortfall > 0) return onCredits();
    const wanted = plan?.spec ?? spec;
    const description = brief.direction.trim();
    if (!wanted || (!plan && !description) || !isIconSetModel(model)) return showMessage(t.validation);
    showMessage(null);
    if (plan) followResumedSet(session, plan);
    const { reference } = brief;
    const sentModel = plan?.model ?? model;
    void runner.run({
      spec: wanted,
      description,
      model,
      cost: sheetPrice,
      seen: store.getState().sheets.map(getIconSetCollectionId),
      ...(reference && wanted.outputFormat !== 'svg' && { referenceImageData: [reference] }),
      onReply: (response, body) => handleIconSetQueueReply(session, { response, body, model: sentModel, texts: t }),
      onCompleted: () => {
        void loadIconSetLibrary(session);
        void loadIconSetBalance(session);
      },
    });
  };

  return {
    brief,
    changeBrief: (part: Partial<IconSetBrief>) => setDraft((current) => ({ ...current, ...part })),
    models,
    areModelsLoading,
    /** The model that will generate the set. */
    model,
    balance,
    price,
    startIconSetGeneration,
    beginNewSet: () => {
      setDraft(clearBrief);
      selectIconSet(session, null);
    },
    reuseIconSetBrief: async (sheet: IconSetSheet) => {
      const { signal } = session.lifetime;
      try {
        const sheets = await loadIconSetSheets(sheet, userId, signal);
        signal.throwIfAborted();
        setDraft((current) => reuseBrief(current, sheet, sheets));
        showMessage(null);
      } catch (error) {
        if (!signal.aborted) showMessage(describeError(error));
      }
    },
  };
}
