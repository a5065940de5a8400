// The parts of the preview around a set's icons: two bars, the error notice, and the original sheets.
import { Image, LayoutGrid } from 'lucide-react';
import type { IconSetSheet } from '@/client/iconset/sheets';
import { MaterialImage } from '@/components/materials';
import { Button, Notice, Select, ToggleGroup, ToggleGroupItem } from '@/components/ui';
import { useIconSetTexts } from '../use-icon-set-texts';
import { IconSetRevisionActions } from './IconSetRevisionActions';

const ALL_BATCHES = 'all';

interface BatchBarProps {
  /** Base sheets in the set's order; at least one. */
  readonly bases: readonly IconSetSheet[];
  /** The sheet to which the view is filtered. */
  readonly batch: IconSetSheet | undefined;
  readonly onBatchChange: (id: string) => void;
  readonly userId: string | null;
  readonly conversationId?: string;
}

/** Filters the view by generated sheet, and creates new versions of the set. */
export function BatchBar({ bases, batch, onBatchChange, ...owner }: BatchBarProps) {
  const t = useIconSetTexts();
  const [first] = bases;
  const batches = bases.map(({ id, generationMeta }, index) => ({
    value: id,
    label: `${t.batch} ${index + 1} · ${generationMeta.iconSet.icons.length}`,
  }));
  return (
    <div className="flex shrink-0 items-center justify-between gap-3 px-4 pt-1.5">
      <Select
        label={t.batch}
        value={batch?.id ?? ALL_BATCHES}
        onValueChange={onBatchChange}
        options={[{ value: ALL_BATCHES, label: t.allBatches }, ...batches]}
        className="w-32"
      />
      {first && <IconSetRevisionActions {...owner} material={first} batch={batch} />}
    </div>
  );
}

interface FailureProps {
  readonly message: string;
  readonly onRetry?: () => void;
}

export function Failure({ message, onRetry }: FailureProps) {
  const t = useIconSetTexts();
  return (
    <Notice className="mb-3">
      <p>{message}</p>
      {onRetry && (
        <Button size="sm" className="mt-1.5" onClick={onRetry}>
          {t.retry}
        </Button>
      )}
    </Notice>
  );
}

interface ViewToggleProps {
  readonly isSheet: boolean;
  readonly onChange: (isSheet: boolean) => void;
}

export function ViewToggle({ isSheet, onChange }: ViewToggleProps) {
  const t = useIconSetTexts();
  const shown = isSheet ? 'sheet' : 'tiles';
  return (
    // Pressing the other item switches the view. Pressing the current one changes nothing.
    <ToggleGroup
      type="multiple"
      value={[shown]}
      onValueChange={(pressed) => pressed.some((view) => view !== shown) && onChange(!isSheet)}
      className="shrink-0"
    >
      <ToggleGroupItem value="tiles" aria-label={t.tiles} title={t.tiles}>
        <LayoutGrid />
      </ToggleGroupItem>
      <ToggleGroupItem value="sheet" aria-label={t.sheet} title={t.sheet}>
        <Image />
      </ToggleGroupItem>
    </ToggleGroup>
  );
}

interface SheetImagesProps {
  readonly name: string;
  readonly sheets: readonly { readonly id: string; readonly url: string }[];
}

export const SheetImages = ({ name, sheets }: SheetImagesProps) => (
  <div className="mx-auto flex max-w-160 flex-col gap-3 pt-1">
    {sheets.map(({ id, url }, index) => (
      <MaterialImage
        key={id}
        src={url}
        alt={`${name} · ${index + 1}`}
        objectFit="contain"
        containerClassName="aspect-square rounded-card checkered-paper"
      />
    ))}
  </div>
);
