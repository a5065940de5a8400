import { formatCostRange, type ModelSeriesGroup } from '@/lib/ai/model-series-groups';
import { cn } from '@/lib/utils/cn';
import { ModelCard, type ModelObstacle } from './ModelCard';

export interface ModelSeriesPickerProps {
  readonly series: readonly ModelSeriesGroup[];
  readonly selectedModel: string;
  readonly onModelChange: (modelId: string) => void;
  /** The model last chosen in each group, by the group's id. */
  readonly seriesVariantPreferences?: Readonly<Record<string, string>>;
  /** Called after `onModelChange` when the model belongs to a group of several. */
  readonly onSeriesVariantChange?: (groupId: string, modelId: string) => void;
  /** Returns why a model is unavailable, or null when it can be chosen. */
  readonly getObstacle?: (modelId: string) => ModelObstacle | null;
  readonly disabled?: boolean;
  /** Rows of a price list instead of cards with descriptions. */
  readonly compact?: boolean;
}

/** Lists models by their series, with the price of an image. */
export function ModelSeriesPicker({ series, compact = false, ...choice }: ModelSeriesPickerProps) {
  return (
    <div className={cn('flex flex-col', !compact && 'gap-1.5')}>
      {series.map((group) => (
        <SeriesCard key={`${group.id} ${group.variants[0]?.id}`} group={group} compact={compact} {...choice} />
      ))}
    </div>
  );
}

interface SeriesCardProps extends Omit<ModelSeriesPickerProps, 'series'> {
  readonly group: ModelSeriesGroup;
}

function SeriesCard({
  group,
  selectedModel,
  onModelChange,
  seriesVariantPreferences,
  onSeriesVariantChange,
  getObstacle = () => null,
  disabled,
  compact,
}: SeriesCardProps) {
  const selected = group.variants.find(({ id }) => id === selectedModel);
  const hasVariants = group.variants.length > 1;
  const pick = (modelId: string) => {
    onModelChange(modelId);
    if (hasVariants) onSeriesVariantChange?.(group.id, modelId);
  };
  const available = group.variants.filter(({ id }) => !getObstacle(id));
  const pickGroup = () => {
    const first = findFirstChoice({ ...group, variants: available }, seriesVariantPreferences);
    if (first && !(hasVariants && selected)) pick(first);
  };
  return (
    <ModelCard
      name={group.name}
      description={group.description}
      price={formatCostRange(selected ? [selected] : group.variants)}
      isSelected={Boolean(selected)}
      disabled={disabled || available.length === 0}
      obstacle={available.length === 0 ? getObstacle(group.variants[0]?.id ?? '') : null}
      compact={compact}
      onSelect={pickGroup}
    >
      {selected && hasVariants && (
        <Variants
          group={group}
          selectedModel={selectedModel}
          onPick={pick}
          getObstacle={getObstacle}
          disabled={disabled}
        />
      )}
    </ModelCard>
  );
}

/** A click on the whole group chooses the variant used last, else the standard one, else the first. */
function findFirstChoice({ id, variants }: ModelSeriesGroup, preferences: Readonly<Record<string, string>> = {}) {
  const preferred = Object.hasOwn(preferences, id) ? preferences[id] : undefined;
  const variant =
    variants.find((entry) => entry.id === preferred) ??
    variants.find(({ label }) => label.toLowerCase() === 'standard') ??
    variants[0];
  return variant?.id;
}

interface VariantsProps {
  readonly group: ModelSeriesGroup;
  readonly selectedModel: string;
  readonly onPick: (modelId: string) => void;
  readonly getObstacle: (modelId: string) => ModelObstacle | null;
  readonly disabled: boolean | undefined;
}

function Variants({ group: { name, variants }, selectedModel, onPick, getObstacle, disabled }: VariantsProps) {
  // Columns are equally wide if there is room; otherwise, long names take space from short ones.
  const columns = variants.length > 4 ? 3 : variants.length;
  return (
    <fieldset
      aria-label={name}
      className="grid gap-1 px-1.75 pb-1.75"
      style={{ gridTemplateColumns: `repeat(${columns}, minmax(max-content, 1fr))` }}
    >
      {variants.map(({ id, label, costMultiplier }) => (
        <button
          key={id}
          type="button"
          aria-pressed={id === selectedModel}
          disabled={disabled || getObstacle(id) !== null}
          title={getObstacle(id)?.explanation}
          onClick={() => onPick(id)}
          className="flex h-control select-none items-center justify-between gap-1 rounded-control bg-control px-2 @max-[290px]:px-1.5 text-fg-muted text-ui @max-[285px]:h-auto @max-[285px]:flex-col @max-[285px]:gap-0 @max-[285px]:py-1 transition-colors hover:bg-control-hover hover:text-fg disabled:opacity-50 aria-pressed:bg-control-press aria-pressed:text-fg"
        >
          <span className="font-medium">{label}</span>
          <span className="text-meta">{formatCostRange([{ costMultiplier }])}</span>
        </button>
      ))}
    </fieldset>
  );
}
