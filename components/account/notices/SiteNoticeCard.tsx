import { ArrowUpRight, ScrollText, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { Badge, useStableCallback } from '@/components/ui';
import { formatSiteNoticeDate, type SiteNotice, type SiteNoticeCopy } from './site-notice';

export interface SiteNoticeCardProps {
  readonly notice: SiteNotice;
  readonly copy: SiteNoticeCopy;
  readonly language: string;
  readonly onDismiss: () => void;
}

/** In English, the date fits beside the title. In other languages, it is shown above. */
export function SiteNoticeCard({ notice, copy, language, onDismiss }: SiteNoticeCardProps) {
  const progress = useCountdown(notice.autoDismissMs, onDismiss);
  const date = formatSiteNoticeDate(language, notice.effectiveAt);
  const updatedText = (copy.updatedOn || 'Updated {date}').replace('{date}', () => date);
  const isEnglish = language === 'en';
  const time = (text: string) => (
    <time dateTime={notice.effectiveAt} title={updatedText} className="whitespace-nowrap text-fg-muted text-ui">
      {text}
    </time>
  );
  const title = <h2 className="font-semibold text-body text-fg">{copy.title}</h2>;
  const description = <p className="text-pretty text-fg-muted text-ui">{copy.description}</p>;
  const review = (
    <a
      href={notice.href}
      target="_blank"
      rel="noopener noreferrer"
      onClick={onDismiss}
      className="flex w-fit shrink-0 items-center gap-1.5 rounded-chip font-medium text-fg text-ui transition-colors hover:text-primary"
    >
      {copy.review}
      <ArrowUpRight className="size-3.5 text-fg-muted" />
    </a>
  );
  return (
    <article
      aria-label={copy.title}
      className="pointer-events-auto relative flex animate-toast-in gap-3 rounded-float bg-float p-3 shadow-menu"
    >
      <span className="flex size-9 shrink-0 items-center justify-center rounded-card bg-control text-fg-muted">
        <ScrollText className="size-4" />
      </span>
      {isEnglish ? (
        <div className="min-w-0 flex-1">
          <div className="flex flex-wrap items-baseline gap-x-2 pr-7">
            {title}
            {time(date)}
          </div>
          {description}
          <div className="mt-1">{review}</div>
        </div>
      ) : (
        <div className="min-w-0 flex-1">
          <div className="flex items-center gap-2 pr-7">
            <Badge variant="outline" className="uppercase">
              {copy.badge}
            </Badge>
            {time(updatedText)}
          </div>
          <div className="mt-0.5 flex flex-wrap items-center justify-between gap-x-2">
            {title}
            {review}
          </div>
          {description}
        </div>
      )}
      <button
        type="button"
        aria-label={copy.dismiss}
        onClick={onDismiss}
        className="absolute top-2 right-2 flex size-6 items-center justify-center rounded-full text-fg-muted transition-colors hover:text-fg"
      >
        {(!isEnglish || notice.autoDismissMs) && <CountdownRing progress={progress} />}
        <X className="size-3.5" />
      </button>
    </article>
  );
}

/** Full at first, and empty when the card closes itself. */
function CountdownRing({ progress }: { readonly progress: number }) {
  const circle = { cx: 12, cy: 12, r: 10.5, pathLength: 1 } as const;
  return (
    <svg
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      aria-hidden="true"
      className="-rotate-90 absolute size-6"
    >
      <circle {...circle} opacity={0.25} />
      <circle {...circle} strokeDasharray={`${1 - progress} 1`} />
    </svg>
  );
}

const TICK_MS = 100;

/** Returns the progress from 0 to 1, or always 0 without a duration. */
function useCountdown(durationMs: number | null | undefined, onEnd: () => void): number {
  const [elapsed, setElapsed] = useState(0);
  const end = useStableCallback(onEnd);
  useEffect(() => {
    if (!durationMs) return;
    const start = Date.now();
    const timer = setInterval(() => {
      const passed = Math.min(Date.now() - start, durationMs);
      setElapsed(passed);
      if (passed < durationMs) return;
      clearInterval(timer);
      end();
    }, TICK_MS);
    return () => clearInterval(timer);
  }, [durationMs, end]);
  return durationMs ? elapsed / durationMs : 0;
}
