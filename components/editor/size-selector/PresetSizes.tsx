import { Plus } from 'lucide-react';
import { Badge, Button, Checkbox, Ellipsis, Label } from '@/components/ui';
import { useLanguage } from '@/i18n';
import { getPlatformDisplayName } from '@/lib/generator/presets/platform-names';
import { SizeTile } from './SizeTile';
import { getCheckState, groupSizes, type ListedSize, type SizeRow } from './size-choice';

interface PresetSizesProps {
  readonly row: SizeRow;
  readonly onToggleAll: () => void;
  readonly onToggle: (sizes: readonly ListedSize[]) => void;
  readonly onAddCustom: () => void;
  readonly onRemoveCustom: (name: string) => void;
}

export function PresetSizes({ row, onToggleAll, onToggle, onAddCustom, onRemoveCustom }: PresetSizesProps) {
  const { preset, sizes, chosen } = row;
  const t = useLanguage().t.iconGenerator;
  return (
    <section>
      <div className="flex h-10 items-center gap-2.5">
        <Label className="flex min-w-0 items-center gap-2.5 font-semibold text-body text-fg">
          <Checkbox checked={getCheckState(sizes, chosen)} onCheckedChange={onToggleAll} />
          <Ellipsis>{getPlatformDisplayName(preset, t.platformSelector)}</Ellipsis>
        </Label>
        <Badge variant="count">
          {chosen.size}/{sizes.length}
        </Badge>
        <Button variant="ghost" size="sm" icon={<Plus />} onClick={onAddCustom} className="-mr-2 ml-auto">
          {t.iconSizeSelector.addCustomSize}
        </Button>
      </div>
      {groupSizes(preset, sizes).map((group) => (
        <div key={group.id} className="mb-2">
          {group.label && (
            <div className="flex h-row items-center gap-2.5">
              <Label className="flex items-center gap-2.5 font-medium">
                <Checkbox checked={getCheckState(group.sizes, chosen)} onCheckedChange={() => onToggle(group.sizes)} />
                {group.label}
              </Label>
              <Badge variant="count">
                {group.sizes.filter(({ name }) => chosen.has(name)).length}/{group.sizes.length}
              </Badge>
            </div>
          )}
          <div className="grid grid-cols-[repeat(auto-fill,minmax(190px,1fr))] gap-1.5">
            {group.sizes.map((size) => (
              <SizeTile
                key={size.key}
                size={size}
                isChosen={chosen.has(size.name)}
                onToggle={() => onToggle([size])}
                onRemove={() => onRemoveCustom(size.name)}
              />
            ))}
          </div>
        </div>
      ))}
    </section>
  );
}
