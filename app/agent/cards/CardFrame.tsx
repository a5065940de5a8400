/** The layout that all cards share: the question, the options, and a footer that doesn't scroll with them. */
import type { ReactNode } from 'react';
import { Button } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { cn } from '@/lib/utils/cn';

export interface CardFrameProps {
  readonly title?: ReactNode;
  readonly description?: ReactNode;
  /** Shown to the right of the description. */
  readonly count?: ReactNode;
  /** In pixels, and less in low windows, where the question would be out of view. Taller content scrolls. */
  readonly maxHeight?: number;
  readonly footer?: ReactNode;
  readonly children?: ReactNode;
}

export function CardFrame({ title, description, count, maxHeight, footer, children }: CardFrameProps) {
  return (
    <section
      aria-label={[title, description].filter((text) => typeof text === 'string').join(' ') || undefined}
      className="@container flex w-full flex-col rounded-float border border-line-strong bg-panel text-ui"
    >
      {title && <h3 className="select-text break-words px-4 pt-3.5 font-semibold text-body text-fg">{title}</h3>}
      {(description || count) && (
        <div className="flex items-baseline justify-between gap-3 px-4 text-fg-muted">
          <p className="min-w-0">{description}</p>
          {count && <span className="shrink-0 text-fg tabular-nums">{count}</span>}
        </div>
      )}
      {children && (
        <div
          aria-live="off"
          className={cn('px-4 pt-3', maxHeight && 'overflow-y-auto')}
          style={{ maxHeight: maxHeight && `clamp(120px, 100cqh - 130px, ${maxHeight}px)` }}
        >
          {children}
        </div>
      )}
      <div
        aria-live="off"
        className={cn(
          'flex min-h-control flex-wrap items-center justify-between gap-2 px-4 pt-3 pb-3.5',
          !footer && 'min-h-0 pt-0',
        )}
      >
        {footer}
      </div>
    </section>
  );
}

/** Shown in the lower left corner of every card that can be skipped. */
export function SkipButton({
  label,
  onSkip,
  disabled,
}: {
  readonly label?: string;
  readonly onSkip: () => void;
  readonly disabled: boolean;
}) {
  const { t } = useLanguage();
  return (
    <Button variant="ghost" className="-ml-2.5" onClick={onSkip} disabled={disabled}>
      {label ?? t.agent.cards.skip}
    </Button>
  );
}

export const optionRow =
  'flex min-h-11 w-full items-center gap-3 rounded-control bg-control px-3 py-2 text-left text-ui';

export function OptionRowText({ label, description }: { readonly label: string; readonly description?: string }) {
  return (
    <span className="min-w-0 flex-1">
      <span className="block break-words font-medium text-fg">{label}</span>
      {description && <span className="block break-words text-fg-muted">{description}</span>}
    </span>
  );
}
