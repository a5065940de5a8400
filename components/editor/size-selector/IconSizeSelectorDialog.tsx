import { CheckCheck } from 'lucide-react';
import { useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import {
  Badge,
  Button,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/components/ui';
import { useLanguage } from '@/i18n';
import type { PlatformPreset, PresetSize } from '@/lib/generator/presets';
import type { CustomSizes, SelectedSizes } from '@/stores/editor';
import { CustomSizeDialog } from './CustomSizeDialog';
import { PresetSizes } from './PresetSizes';
import { chooseForAll, countSizes, createRows, fillInDefaults, toggleRow, toggleSizes } from './size-choice';

export interface IconSizeSelectorDialogProps {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
  readonly selectedPresets: readonly string[];
  readonly presets: readonly PlatformPreset[];
  readonly selectedSizes: SelectedSizes;
  readonly onSelectedSizesChange: (sizes: SelectedSizes) => void;
  readonly customSizes: CustomSizes;
  readonly onCustomSizesChange: (sizes: CustomSizes) => void;
}

/** Selects the sizes for the next export. Changes apply immediately, and both buttons only close the dialog. */
export function IconSizeSelectorDialog({ open, onOpenChange, ...choice }: IconSizeSelectorDialogProps) {
  const { selectedPresets, presets, selectedSizes, onSelectedSizesChange } = choice;
  const completed = fillInDefaults(selectedPresets, presets, selectedSizes);
  const addDefaults = useEffectEvent(() => {
    if (completed) onSelectedSizesChange(completed);
  });
  useLayoutEffect(() => {
    if (open) addDefaults();
  }, [open, selectedPresets, presets]);

  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      {/* The defaults apply from the first frame on, or all checkboxes would fade from empty to ticked. */}
      <SizeChoice {...choice} selectedSizes={completed ?? selectedSizes} onClose={() => onOpenChange(false)} />
    </Dialog>
  );
}

const NO_PRESET = { preset: null, count: 0 };

type SizeChoiceProps = Omit<IconSizeSelectorDialogProps, 'open' | 'onOpenChange'> & { readonly onClose: () => void };

function SizeChoice(props: SizeChoiceProps) {
  const { selectedSizes, onSelectedSizesChange, customSizes, onCustomSizesChange, onClose } = props;
  const t = useLanguage().t.iconGenerator.iconSizeSelector;
  /** The preset that gets a custom size. `count` is the dialog's key, so that each opening starts with a new dialog. */
  const [customFor, setCustomFor] = useState<{ readonly preset: string | null; readonly count: number }>(NO_PRESET);
  const apply = useRef<HTMLButtonElement>(null);
  const rows = createRows(props.selectedPresets, props.presets, selectedSizes, customSizes);
  const { selected, total } = countSizes(rows);
  const areAllSelected = total > 0 && selected === total;

  if (rows.length === 0) {
    return (
      <DialogContent>
        <DialogHeader>
          <DialogTitle>{t.title}</DialogTitle>
          <DialogDescription>{t.noPresetsSelected}</DialogDescription>
        </DialogHeader>
      </DialogContent>
    );
  }

  const closeCustom = () => setCustomFor({ ...customFor, preset: null });
  const choose = (preset: string, names: Set<string>) => onSelectedSizesChange({ ...selectedSizes, [preset]: names });
  const addCustom = (preset: string, size: PresetSize) => {
    onCustomSizesChange({ ...customSizes, [preset]: [...(customSizes[preset] ?? []), size] });
    choose(preset, new Set([...(selectedSizes[preset] ?? []), size.name]));
    closeCustom();
  };
  const removeCustom = (preset: string, name: string) => {
    onCustomSizesChange({ ...customSizes, [preset]: (customSizes[preset] ?? []).filter((size) => size.name !== name) });
    choose(preset, new Set([...(selectedSizes[preset] ?? [])].filter((chosen) => chosen !== name)));
  };

  return (
    <DialogContent
      className="flex h-[85vh] max-w-220 flex-col gap-4 overflow-hidden"
      onOpenAutoFocus={(event) => {
        // If the first button had the focus, a stray Enter would deselect everything.
        event.preventDefault();
        apply.current?.focus();
      }}
    >
      <DialogHeader>
        <DialogTitle>{t.title}</DialogTitle>
        <div className="flex items-center gap-2.5">
          <DialogDescription>{t.description}</DialogDescription>
          <Badge variant="accent">
            {selected}/{total} {t.selected}
          </Badge>
          <Button
            variant="ghost"
            size="sm"
            icon={<CheckCheck />}
            onClick={() => onSelectedSizesChange(chooseForAll(rows, !areAllSelected))}
            className="-mr-2 ml-auto"
          >
            {areAllSelected ? t.deselectAll : t.selectAll}
          </Button>
        </div>
      </DialogHeader>
      <div className="-mx-6 min-h-0 flex-1 space-y-3 overflow-y-auto border-line border-y px-6 pb-4">
        {rows.map((row) => (
          <PresetSizes
            key={row.preset}
            row={row}
            onToggleAll={() => choose(row.preset, toggleRow(row))}
            onToggle={(sizes) => choose(row.preset, toggleSizes(sizes, row.chosen))}
            onAddCustom={() => setCustomFor({ preset: row.preset, count: customFor.count + 1 })}
            onRemoveCustom={(name) => removeCustom(row.preset, name)}
          />
        ))}
      </div>
      <DialogFooter>
        <Button size="lg" onClick={onClose}>
          {t.cancel}
        </Button>
        <Button ref={apply} size="lg" variant="primary" onClick={onClose}>
          {t.apply} ({selected})
        </Button>
      </DialogFooter>
      <CustomSizeDialog
        key={customFor.count}
        open={customFor.preset !== null}
        onOpenChange={(isOpen) => !isOpen && closeCustom()}
        takenNames={rows.find(({ preset }) => preset === customFor.preset)?.sizes.map(({ name }) => name) ?? []}
        onAdd={(size) => customFor.preset && addCustom(customFor.preset, size)}
      />
    </DialogContent>
  );
}
