import { CircleAlert } from 'lucide-react';
import { Skeleton, Spinner } from '@/components/ui';
import { cn } from '@/lib/utils/cn';
import type { ComingIcon } from './coming-icons';

/** Cells that can't be chosen and don't count, for a grid of icons. */
export const ComingIconCells = ({ icons }: { readonly icons: readonly ComingIcon[] }) =>
  icons.map(({ index, name, state, isFirst }) => (
    <div
      key={index}
      data-coming-icon={state}
      className={cn(
        'flex aspect-square flex-col overflow-hidden rounded-card border border-transparent bg-well text-fg-faint text-ui',
        state === 'failed' && 'border-line-strong border-dashed',
      )}
    >
      <span className="relative flex min-h-0 flex-1 items-center justify-center">
        {state === 'working' && <Skeleton className="absolute inset-0 rounded-none" />}
        {state === 'working' && isFirst && <Spinner className="relative" />}
        {state === 'failed' && isFirst && <CircleAlert aria-hidden="true" className="size-4 text-destructive" />}
      </span>
      <span className="truncate px-2 py-1.5" title={name}>
        {name}
      </span>
    </div>
  ));
