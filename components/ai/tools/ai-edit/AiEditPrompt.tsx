import { ArrowUp, Coins } from 'lucide-react';
import { useStore } from 'zustand';
import { Button, HoverCard, HoverCardContent, HoverCardTrigger, TextBox } from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { AiEditModel } from '@/lib/ai/model-types';
import { cn } from '@/lib/utils/cn';
import { EmailNotice } from '../../EmailNotice';
import { FadingError } from '../../FadingError';
import { useCardAbovePrompt } from '../../use-card-above-prompt';
import type { AiEdit } from './ai-edit';
import { findIteration } from './iterations';

interface AiEditPromptProps {
  readonly edit: AiEdit;
  readonly model: AiEditModel | undefined;
  readonly areModelsLoading: boolean;
  readonly isEmailVerified: boolean;
  readonly prompt: string;
  readonly onPromptChange: (prompt: string) => void;
  readonly onSubmit: () => void;
}

/** The prompt for the next edit, and the button that orders it. */
export function AiEditPrompt({ edit, prompt, onPromptChange, ...generate }: AiEditPromptProps) {
  const t = useLanguage().t.aiEdit;
  const error = useStore(edit.store, (state) => state.error);
  const isSubmitting = useStore(edit.store, (state) => state.isSubmitting);
  return (
    <>
      {error && <FadingError error={error} onClear={() => edit.setError(null)} />}
      <div className="relative">
        <TextBox
          aria-label={t.promptPlaceholder}
          value={prompt}
          placeholder={t.promptPlaceholder}
          disabled={isSubmitting}
          className="h-[calc(3lh+7px)]"
          onChange={({ target }) => onPromptChange(target.value)}
          footer={<GenerateButton edit={edit} isPromptBlank={!prompt.trim()} {...generate} />}
        />
      </div>
    </>
  );
}

interface GenerateButtonProps extends Omit<AiEditPromptProps, 'prompt' | 'onPromptChange'> {
  readonly isPromptBlank: boolean;
}

function GenerateButton({
  edit,
  model,
  areModelsLoading,
  isEmailVerified,
  isPromptBlank,
  onSubmit,
}: GenerateButtonProps) {
  const t = useLanguage().t.aiEdit;
  const { iterations, selectedId, error, isSubmitting, isUploading, isOnCooldown } = useStore(edit.store);
  const selected = findIteration(iterations, selectedId);
  const isLocked = areModelsLoading || isOnCooldown || isPromptBlank || selected?.isPlaceholder;
  const { trigger, isHovered, hover, promptHeight } = useCardAbovePrompt();
  return (
    <>
      <span className="ml-auto flex items-center gap-1.5 text-primary text-ui tabular-nums">
        <Coins className="size-3.5" />
        {model?.costMultiplier.toFixed(2)}
      </span>
      <HoverCard openDelay={200} closeDelay={0} open={isHovered} onOpenChange={hover}>
        <HoverCardTrigger asChild>
          <span ref={trigger} className="shrink-0">
            <Button
              variant="tonal"
              size="lg"
              aria-label={t.generate}
              aria-description={model?.costMultiplier.toFixed(2)}
              icon={<ArrowUp />}
              busy={isSubmitting}
              disabled={isLocked && !isSubmitting}
              onClick={onSubmit}
              className={cn('rounded-full', isUploading ? 'px-3' : isSubmitting ? 'px-4' : 'w-8 px-0')}
            >
              {isUploading && t.uploading}
            </Button>
          </span>
        </HoverCardTrigger>
        {error === null && (
          <HoverCardContent side="top" align="end" sideOffset={promptHeight + 6}>
            {isEmailVerified ? (
              <EditCost model={model} iterationIdx={selected?.iterationIdx ?? 0} />
            ) : (
              <EmailNotice texts={t.hoverCard} />
            )}
          </HoverCardContent>
        )}
      </HoverCard>
    </>
  );
}

interface EditCostProps {
  readonly model: AiEditModel | undefined;
  /** The version that is edited. */
  readonly iterationIdx: number;
}

function EditCost({ model, iterationIdx }: EditCostProps) {
  const t = useLanguage().t.aiEdit;
  return (
    <div className="w-66">
      <div className="flex items-center gap-1.5 font-semibold">
        <span className="mr-auto">{t.editCost}</span>
        <Coins className="size-3.5 text-fg-muted" />
        <span className="tabular-nums">{model?.costMultiplier.toFixed(2)}</span>
        <span className="font-normal text-fg-muted">{t.perImage}</span>
      </div>
      <dl className="mt-2 grid grid-cols-[auto_1fr] gap-x-3 gap-y-0.5 border-line border-t pt-2 [&>dd]:text-right">
        <dt className="text-fg-muted">{t.model}</dt>
        <dd>{model?.name}</dd>
        <dt className="text-fg-muted">{t.reference}</dt>
        <dd>{iterationIdx > 0 ? `${t.iteration} ${iterationIdx}` : t.original}</dd>
      </dl>
    </div>
  );
}
