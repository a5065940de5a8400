import { Button } from '@/components/ui';
import { fillPlaceholders, useLanguage } from '@/i18n';
import type { LibraryMaterialItem } from '@/lib/materials/library-items';
import { useMaterialsStore } from '@/stores/materials';

export interface SelectionToolbarProps {
  /** The images shown in the open tab, after filtering by the search. */
  readonly items: readonly LibraryMaterialItem[];
  readonly onDelete: () => void;
  /** Passes the selection to the feature that requested it. When null, the toolbar offers to delete it instead. */
  readonly onSelect: (() => void) | null;
}

export function SelectionToolbar({ items, onDelete, onSelect }: SelectionToolbarProps) {
  const t = useLanguage().t.materials.library.multiSelect;
  const { selectedIds, selectItems, clearSelection, setMultiSelectMode } = useMaterialsStore();
  const count = selectedIds.size;
  const areAllSelected = items.length > 0 && items.every(({ id }) => selectedIds.has(id));
  const withCount = (text: string) => fillPlaceholders(text, { count });
  return (
    <div className="ml-auto flex shrink-0 animate-fade-in items-center gap-2">
      <p role="status" className="mr-1 whitespace-nowrap text-fg-muted">
        <span className="font-semibold text-fg tabular-nums">{count}</span> {t.selected}
      </p>
      <Button
        variant="ghost"
        onClick={() => (areAllSelected ? clearSelection() : selectItems(items.map(({ id }) => id)))}
      >
        {areAllSelected ? t.cancel : t.all}
      </Button>
      {!onSelect && (
        <Button variant="destructive" disabled={count === 0} onClick={onDelete}>
          {withCount(t.delete)}
        </Button>
      )}
      <Button onClick={() => setMultiSelectMode(false)}>{onSelect ? t.cancel : t.done}</Button>
      {onSelect && (
        <Button variant="primary" disabled={count === 0} onClick={onSelect}>
          {withCount(t.select)}
        </Button>
      )}
    </div>
  );
}
