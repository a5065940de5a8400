import { TextBox } from '@/components/ui';
import { DESIGN_BRIEF_REWRITE_TEXTS } from '@/config/ai/design-brief-rewrite-texts';
import { useLanguage } from '@/i18n';
import { createAppIconBrief } from '@/lib/ai/design-brief';
import { cn } from '@/lib/utils/cn';
import { useGeneratorStore } from '@/stores/generator';
import { DesignBriefRewriteButton } from './DesignBriefRewriteButton';
import { ErrorBanner } from './ErrorBanner';
import { GENERATE_HINT_ID, GenerateButton, type GenerateButtonProps } from './GenerateButton';

interface PromptBoxProps extends GenerateButtonProps {
  readonly userId: string | null;
  readonly onSignInClick: () => void;
}

const FIELD_ID = 'app-icon-direction';
/** In a dock shorter than this, the text field stays smaller. */
const SHORT_DOCK_HEIGHT = 400;

/** The description of the icon, and the button that generates it. Shown below all tabs. */
export function PromptBox({ disabled, userId, onSignInClick, ...generate }: PromptBoxProps) {
  const { t, language } = useLanguage();
  const description = useGeneratorStore((state) => state.description);
  const style = useGeneratorStore((state) => state.selectedStyle);
  const usage = useGeneratorStore((state) => state.selectedUsage);
  const subUsage = useGeneratorStore((state) => state.selectedSubUsage);
  const isGenerating = useGeneratorStore((state) => state.isGenerating);
  const isShort = useGeneratorStore((state) => state.panelHeight < SHORT_DOCK_HEIGHT);
  const { setDescription } = useGeneratorStore.getState();
  const isLocked = disabled || isGenerating;
  return (
    <div className="relative border-line border-t px-4 pt-1 pb-4">
      <ErrorBanner />
      <div className="mb-1 flex flex-wrap items-center">
        <label htmlFor={FIELD_ID} className="text-fg-muted">
          {DESIGN_BRIEF_REWRITE_TEXTS[language].direction}
        </label>
        <DesignBriefRewriteButton
          brief={createAppIconBrief(description, { style, usage, subUsage })}
          userId={userId}
          onSignIn={onSignInClick}
          onChange={setDescription}
          disabled={isLocked}
        />
      </div>
      <TextBox
        id={FIELD_ID}
        aria-describedby={GENERATE_HINT_ID} // the button can't be focused while something is missing
        value={description}
        placeholder={t.ai.generation.describe}
        disabled={isLocked}
        className={cn(
          'field-sizing-content min-h-[calc(2lh+7px)]',
          isShort ? 'max-h-[calc(4lh+7px)]' : 'max-h-[calc(6lh+7px)]',
        )}
        onChange={({ target }) => setDescription(target.value)}
        footer={<GenerateButton disabled={disabled} {...generate} />}
      />
    </div>
  );
}
