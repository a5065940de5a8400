import { Check } from 'lucide-react';
import { Ellipsis } from '@/components/ui';
import { formatCostRange, type ModelSeriesGroup } from '@/lib/ai/model-series-groups';
import { cn } from '@/lib/utils/cn';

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
    <div
      className={cn(
        '@container rounded-card border transition-colors',
        selected ? 'border-primary-line bg-primary-soft' : 'border-transparent hover:bg-control-hover',
        !selected && !compact && 'bg-well',
      )}
    >
      <button
        type="button"
        aria-pressed={Boolean(selected)}
        onClick={pickGroup}
        className={cn(
          'flex w-full select-none items-center gap-2.5 rounded-card px-1.75 text-left text-ui',
          compact ? 'h-7.5' : 'min-h-11.5 py-1.25',
        )}
      >
        <RoundMark isOn={Boolean(selected)} />
        <span className="min-w-0 flex-1">
          <Ellipsis className="font-medium text-fg">{group.name}</Ellipsis>
          {!compact && (
            <span className={cn('block text-meta', selected ? 'text-fg-muted' : 'text-fg-faint')}>
              {group.description}
            </span>
          )}
        </span>
        <span className={cn('shrink-0 tabular-nums', selected ? 'text-fg' : 'text-fg-muted')}>
          {formatCostRange(selected ? [selected] : group.variants)}
        </span>
      </button>
      {selected && hasVariants && <Variants group={group} selectedModel={selectedModel} onPick={pick} />}
    </div>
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

function RoundMark({ isOn }: { readonly isOn: boolean }) {
  return (
    <span
      className={cn(
        'flex size-3.5 shrink-0 items-center justify-center rounded-full',
        isOn ? 'bg-primary text-on-primary' : 'border border-edge',
      )}
    >
      {isOn && <Check className="size-2.5" strokeWidth={3} />}
    </span>
  );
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
