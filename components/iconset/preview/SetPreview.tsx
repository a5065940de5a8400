import { type ReactNode, useEffect, useMemo, useState } from 'react';
import { readIconSetCrops } from '@/client/iconset/read-crops';
import type { IconSetSheet } from '@/client/iconset/sheets';
import type { IconSetWorkspaceMemory } from '@/client/iconset/workspace-memory';
import { Button, Notice, Spinner } from '@/components/ui';
import { applyIconSetEdits, type IconSetCrop } from '@/lib/icon-set/crops';
import type { IconSetItemEdit, IconSetSpec } from '@/lib/icon-set/icon-set-spec';
import { cn } from '@/lib/utils/cn';
import { toDataKey } from '@/lib/utils/data-key';
import { describeError } from '@/lib/utils/describe-error';
import { useIconSetTexts } from '../use-icon-set-texts';
import { ComingIconCells } from './ComingIconCells';
import type { ComingIcon } from './coming-icons';

export interface SetPreviewProps {
  /** The image of the set's selected sheet. */
  readonly url: string;
  /** Describes the whole set. */
  readonly spec: IconSetSpec;
  /** The collection. */
  readonly materialId: string;
  readonly userId: string | null;
  readonly sheets?: readonly IconSetSheet[];
  readonly memory?: IconSetWorkspaceMemory;
  readonly exportTarget?: HTMLElement | null;
  readonly renderExport?: (panel: ReactNode) => ReactNode;
  readonly onItemEdit?: (icon: IconSetCrop, edit: IconSetItemEdit) => Promise<void>;
  readonly onRegenerate?: (icon: IconSetCrop) => void;
  readonly conversationId?: string;
  readonly hideTitle?: boolean;
  readonly className?: string;
  readonly scrollClassName?: string;
  /** Icons that are still being made, after those that are there. */
  readonly comingIcons?: readonly ComingIcon[];
  /** Icons that are being drawn anew, by sheet and place in it. */
  readonly replacedIcons?: readonly { readonly sourceId: string; readonly index: number }[];
}

const GRID = 'grid grid-cols-[repeat(auto-fill,minmax(112px,1fr))] gap-3';

/** The icons of a set. So far they can be seen and drawn anew. */
export function SetPreview({ spec, hideTitle, className, scrollClassName, comingIcons = [], ...set }: SetPreviewProps) {
  const t = useIconSetTexts();
  const { icons, error, isLoading, retry } = useIcons(set);
  const { onRegenerate, replacedIcons = [] } = set;
  const isReplaced = ({ sourceId, sourceIndex }: IconSetCrop) =>
    replacedIcons.some((cell) => cell.sourceId === sourceId && cell.index === sourceIndex);
  return (
    <section aria-label={t.preview} className={cn('flex min-h-0 flex-1 flex-col', className)}>
      <h2 className={cn('px-4 pt-3 font-semibold text-body', hideTitle && 'sr-only')}>{spec.name}</h2>
      <div data-iconset-preview-scroll className={cn('min-h-0 flex-1 overflow-y-auto p-4', scrollClassName)}>
        {error && (
          <Notice className="mb-3">
            <p>{error}</p>
            <Button size="sm" className="mt-1" onClick={retry}>
              {t.retry}
            </Button>
          </Notice>
        )}
        {isLoading && (
          <p role="status" className="mb-3 flex items-center gap-2 text-fg-muted">
            <Spinner />
            {t.preparing}
          </p>
        )}
        <div className={GRID}>
          {icons.map((icon) => (
            <button
              key={icon.index}
              type="button"
              data-icon-index={icon.index}
              aria-label={`${t.regenerate}: ${icon.name}`}
              disabled={!onRegenerate || isReplaced(icon)}
              className="flex aspect-square animate-fade-in flex-col overflow-hidden rounded-card bg-control text-ui"
              onClick={() => onRegenerate?.(icon)}
            >
              <span className="relative flex min-h-0 w-full flex-1 items-center justify-center bg-paper p-3">
                <Picture icon={icon} className={cn(isReplaced(icon) && 'opacity-20')} />
                {isReplaced(icon) && <Spinner className="absolute text-on-primary" />}
              </span>
              <span className="w-full truncate px-2 py-1.5 text-left">{icon.name}</span>
            </button>
          ))}
          <ComingIconCells icons={comingIcons} />
        </div>
      </div>
    </section>
  );
}

function Picture({ icon, className }: { readonly icon: IconSetCrop; readonly className?: string }) {
  const blob = icon.animation?.preview ?? icon.png;
  const [url, setUrl] = useState<string>();
  useEffect(() => {
    const made = URL.createObjectURL(blob);
    setUrl(made);
    return () => URL.revokeObjectURL(made);
  }, [blob]);
  return <img src={url} alt="" className={cn('size-full object-contain', className)} />;
}

type IconSource = Pick<SetPreviewProps, 'sheets' | 'memory' | 'userId'>;

const NO_SHEETS: readonly IconSetSheet[] = [];

function useIcons({ sheets = NO_SHEETS, memory, userId }: IconSource) {
  const t = useIconSetTexts();
  const [crops, setCrops] = useState<readonly IconSetCrop[]>([]);
  const [error, setError] = useState<string | null>(null);
  const [isLoading, setIsLoading] = useState(true);
  const [attempt, setAttempt] = useState(0);
  const identity = toDataKey(sheets.map(({ url, generationMeta: { iconSet } }) => [url, iconSet.icons]));
  useEffect(() => {
    const controller = new AbortController();
    const { signal } = controller;
    readIconSetCrops(sheets, signal, memory, userId ? `user:${userId}` : 'guest')
      .then(
        (loaded) => !signal.aborted && setCrops(loaded),
        (failure) => !signal.aborted && setError(describeError(failure) || t.failed),
      )
      .finally(() => !signal.aborted && setIsLoading(false));
    return () => controller.abort();
  }, [identity, attempt]);
  const retry = () => {
    setError(null);
    setIsLoading(true);
    setAttempt(attempt + 1);
  };
  return { icons: useMemo(() => applyIconSetEdits(crops, sheets), [crops, sheets]), error, isLoading, retry };
}
