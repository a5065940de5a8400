import { Undo2, WandSparkles, X } from 'lucide-react';
import { Button, IconButton, Spinner } from '@/components/ui';
import { DESIGN_BRIEF_REWRITE_TEXTS } from '@/config/ai/design-brief-rewrite-texts';
import { useLanguage } from '@/i18n';
import { type DesignBrief, isBriefDescription } from '@/lib/ai/design-brief';
import { useBriefRewrite } from './use-brief-rewrite';

export interface DesignBriefRewriteButtonProps {
  readonly brief: DesignBrief;
  /** Nothing while nobody is signed in. */
  readonly userId: string | null | undefined;
  readonly onSignIn: () => void;
  /** Gets the description's new text. */
  readonly onChange: (description: string) => void;
  /** While the description must stay as it is. */
  readonly disabled?: boolean;
}

/**
 * Lets the service rewrite a description, and takes it back. It stands at the end of the row that names the field; the
 * row is `flex flex-wrap items-center`, so that what went wrong gets a line of its own.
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
            pressedOnce // a double click on "AI rewrite" ends here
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
            pressedOnce
            disabled={disabled || !isBriefDescription(options.brief.description)}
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
