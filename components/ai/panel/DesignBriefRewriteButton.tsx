import { Undo2, WandSparkles, X } from 'lucide-react';
import { Button, IconButton, Spinner } from '@/components/ui';
import { DESIGN_BRIEF_REWRITE_TEXTS } from '@/config/ai/design-brief-rewrite-texts';
import { useLanguage } from '@/i18n';
import { type DesignBrief, isDesignBriefDescription } from '@/lib/ai/design-brief';
import { useBriefRewrite } from './use-brief-rewrite';

export interface DesignBriefRewriteButtonProps {
  readonly brief: DesignBrief;
  /** Null or undefined for a guest. */
  readonly userId: string | null | undefined;
  readonly onSignIn: () => void;
  readonly onChange: (description: string) => void;
  readonly disabled?: boolean;
}

/**
 * Lets the service rewrite a description, and can undo that. Belongs at the end of the row with the field's label. The
 * row must be `flex flex-wrap items-center`, so that an error gets a line of its own.
 */
export function DesignBriefRewriteButton({ disabled = false, ...options }: DesignBriefRewriteButtonProps) {
  const texts = DESIGN_BRIEF_REWRITE_TEXTS[useLanguage().language];
  const { isRunning, start, cancel, undo, error } = useBriefRewrite({ ...options, refusalTexts: texts });
  return (
    <>
      <span className="-mr-2 ml-auto flex shrink-0 items-center">
        {undo && <IconButton size="sm" label={texts.undo} icon={<Undo2 />} disabled={disabled} onClick={undo} />}
        {isRunning ? (
          <Button
            size="sm"
            variant="ghost"
            aria-label={texts.cancel}
            icon={<Spinner />}
            className="text-fg"
            hasCooldown // the second half of a double click on "AI rewrite" lands here
            onClick={cancel}
          >
            {texts.working}
            <X />
          </Button>
        ) : (
          <Button
            size="sm"
            variant="ghost"
            icon={<WandSparkles />}
            hasCooldown
            disabled={disabled || !isDesignBriefDescription(options.brief.description)}
            onClick={start}
          >
            {texts.rewrite}
          </Button>
        )}
      </span>
      {error && (
        <p role="alert" className="w-full break-words text-destructive text-meta">
          {error}
        </p>
      )}
    </>
  );
}
