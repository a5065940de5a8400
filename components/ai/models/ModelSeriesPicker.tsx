import { formatCostRange, type ModelSeriesGroup } from '@/lib/ai/model-series-groups';
import { cn } from '@/lib/utils/cn';
import { ModelCard } from './ModelCard';

export interface ModelSeriesPickerProps {
  readonly series: readonly ModelSeriesGroup[];
  readonly selectedModel: string;
  readonly onModelChange: (modelId: string) => void;
  /** The model that the user last chose of each group, by the group's id. */
  readonly seriesVariantPreferences?: Readonly<Record<string, string>>;
  /** Called after `onModelChange` when the model belongs to a group of several. */
  readonly onSeriesVariantChange?: (groupId: string, modelId: string) => void;
  /** Rows of a price list instead of cards with descriptions. */
  readonly compact?: boolean;
}

/** The models of one kind by their series, with what an image costs. */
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
  compact,
}: SeriesCardProps) {
  const selected = group.variants.find(({ id }) => id === selectedModel);
  const hasVariants = group.variants.length > 1;
  const pick = (modelId: string) => {
    onModelChange(modelId);
    if (hasVariants) onSeriesVariantChange?.(group.id, modelId);
  };
  const pickGroup = () => {
    const first = findFirstChoice(group, seriesVariantPreferences);
    if (first && !(hasVariants && selected)) pick(first);
  };
  return (
    <ModelCard
      name={group.name}
      description={group.description}
      price={formatCostRange(selected ? [selected] : group.variants)}
      isSelected={Boolean(selected)}
      compact={compact}
      onSelect={pickGroup}
    >
      {selected && hasVariants && <Variants group={group} selectedModel={selectedModel} onPick={pick} />}
    </ModelCard>
  );
}

/** What a click on the whole group takes: the variant chosen last, else the standard one, else the first. */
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
}

function Variants({ group: { name, variants }, selectedModel, onPick }: VariantsProps) {
  // Equally wide where there is room; else the long names take it from the short ones.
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
          onClick={() => onPick(id)}
          className="flex h-control select-none items-center justify-between gap-1 rounded-control bg-control px-2 @max-[290px]:px-1.5 text-fg-muted text-ui transition-colors hover:bg-control-hover hover:text-fg aria-pressed:bg-control-press aria-pressed:text-fg"
        >
          <span className="font-medium">{label}</span>
          <span className="text-meta">{costMultiplier}x</span>
        </button>
      ))}
    </fieldset>
  );
}
