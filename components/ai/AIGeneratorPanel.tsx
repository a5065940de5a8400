import { useEffect, useState } from 'react';
import { updateReferenceMegapixels } from '@/client/ai/reference-size';
import { type AiResultsOptions, useAiResults } from '@/client/ai/use-ai-results';
import { useGenerationModels } from '@/client/ai/use-generation-models';
import { useGenerationSettings } from '@/client/ai/use-generation-settings';
import { useCreditsStore } from '@/stores/credits';
import { useGeneratorStore } from '@/stores/generator';
import { GeneratorFrame } from './panel/GeneratorFrame';
import { PromptBox } from './panel/PromptBox';
import type { ReferenceInputsProps } from './panel/ReferenceInputs';
import { ResultsPane, type ResultsPaneProps } from './panel/ResultsPane';
import { SettingsInputs } from './panel/SettingsInputs';
import { StyleInputs } from './panel/StyleInputs';

export interface AIGeneratorPanelProps extends AiResultsOptions, Pick<ResultsPaneProps, 'onImageGenerated'> {
  readonly disabled: boolean;
  readonly isEmailVerified: boolean;
  readonly onSignInClick: () => void;
  readonly onOpenMaterialsLibraryForReferences?: ReferenceInputsProps['onOpenLibrary'];
  readonly onHeightChange: (pixels: number) => void;
  readonly onOpenCreditsDialog: () => void;
}

/** The dock in which users generate icons from a description. */
export function AIGeneratorPanel({
  onImageGenerated,
  disabled,
  isEmailVerified,
  onSignInClick,
  onOpenMaterialsLibraryForReferences,
  onHeightChange,
  onOpenCreditsDialog,
  ...account
}: AIGeneratorPanelProps) {
  const { isSignedIn, userId } = account;
  const { models, model, isLoading } = useGenerationModels();
  const [realtimeSearching, setRealtimeSearching] = useState(false);
  const results = useAiResults(account);
  useGenerationSettings(userId);
  useBalance(userId);
  useReferenceMegapixels();
  return (
    <GeneratorFrame
      isSignedIn={isSignedIn}
      onSignInClick={onSignInClick}
      onHeightChange={onHeightChange}
      style={<StyleInputs disabled={disabled} />}
      settings={
        <SettingsInputs
          isSignedIn={isSignedIn}
          models={models}
          model={model}
          realtimeSearching={realtimeSearching}
          onRealtimeSearchingChange={setRealtimeSearching}
          onOpenLibrary={onOpenMaterialsLibraryForReferences}
        />
      }
      renderPrompt={(isNarrow) => (
        <PromptBox
          disabled={disabled}
          userId={userId}
          isEmailVerified={isEmailVerified}
          follower={results.follower}
          model={model}
          areModelsLoading={isLoading}
          realtimeSearching={realtimeSearching}
          isNarrow={isNarrow}
          onSignInClick={onSignInClick}
          onOpenCreditsDialog={onOpenCreditsDialog}
        />
      )}
      results={<ResultsPane results={results} model={model} onImageGenerated={onImageGenerated} />}
    />
  );
}

function useBalance(userId: string | null) {
  useEffect(() => {
    const { fetchBalance, reset } = useCreditsStore.getState();
    if (userId) fetchBalance(userId);
    else reset();
  }, [userId]);
}

function useReferenceMegapixels() {
  const references = useGeneratorStore((state) => state.selectedReferences);
  useEffect(() => {
    updateReferenceMegapixels(references);
  }, [references]);
}
