import { ChevronDown, ChevronRight, Ellipsis as Dots, FolderMinus, Pencil } from 'lucide-react';
import type { ReactNode } from 'react';
import {
  Badge,
  Checkbox,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  Ellipsis,
  IconButton,
} from '@/components/ui';
import type { IconSetCrop } from '@/lib/icon-set/crops';
import type { IconSetGroup } from '@/lib/icon-set/groups';
import { useIconSetTexts } from '../use-icon-set-texts';
import { getCheckState, type IconSelection } from './selection';

export interface GroupSectionProps {
  /** Null for the icons without a group. */
  readonly group: IconSetGroup | null;
  readonly icons: readonly IconSetCrop[];
  readonly selected: IconSelection;
  readonly hasHeader: boolean;
  readonly disabled: boolean;
  readonly onToggle: (icons: readonly IconSetCrop[]) => void;
  readonly onCollapse: (group: IconSetGroup) => void;
  readonly onRename: (group: IconSetGroup) => void;
  readonly onRemove: (group: IconSetGroup) => void;
  /** The cells. */
  readonly children: ReactNode;
}

export function GroupSection({ group, icons, selected, hasHeader, disabled, children, ...on }: GroupSectionProps) {
  const t = useIconSetTexts();
  const name = group?.name ?? t.ungrouped;
  return (
    <section data-icon-group={group?.id ?? 'ungrouped'} aria-label={hasHeader ? name : undefined}>
      {hasHeader && (
        <div className="sticky top-0 z-10 -mx-1 flex h-row items-center gap-2 bg-canvas px-1">
          <Checkbox
            aria-label={`${t.selectAll}: ${name}`}
            checked={getCheckState(icons, selected)}
            disabled={disabled || icons.length === 0}
            onCheckedChange={() => on.onToggle(icons)}
          />
          <h3 className="min-w-0 font-semibold text-ui">
            {group ? (
              <button
                type="button"
                aria-expanded={!group.collapsed}
                className="flex h-control-sm w-full items-center gap-1 rounded-chip [&_svg]:size-4 [&_svg]:shrink-0 [&_svg]:text-fg-muted"
                onClick={() => on.onCollapse(group)}
              >
                <Ellipsis>{name}</Ellipsis>
                {group.collapsed ? <ChevronRight /> : <ChevronDown />}
              </button>
            ) : (
              <Ellipsis>{name}</Ellipsis>
            )}
          </h3>
          <Badge variant="count">{icons.length}</Badge>
          {group && (
            <DropdownMenu>
              <DropdownMenuTrigger asChild>
                <IconButton
                  size="sm"
                  label={`${t.actions}: ${name}`}
                  tooltip={false}
                  disabled={disabled}
                  icon={<Dots />}
                  className="-mr-1 ml-auto"
                />
              </DropdownMenuTrigger>
              <DropdownMenuContent align="end">
                <DropdownMenuItem icon={<Pencil />} onSelect={() => on.onRename(group)}>
                  {t.renameGroup}
                </DropdownMenuItem>
                <DropdownMenuItem icon={<FolderMinus />} onSelect={() => on.onRemove(group)}>
                  {t.removeGroup}
                </DropdownMenuItem>
              </DropdownMenuContent>
            </DropdownMenu>
          )}
        </div>
      )}
      {!group?.collapsed && children}
    </section>
  );
}
