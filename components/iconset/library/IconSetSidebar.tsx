import { PanelRightClose, PanelRightOpen } from 'lucide-react';
import { useState } from 'react';
import { IconButton } from '@/components/ui';
import { cn } from '@/lib/utils/cn';
import { useIconSetTexts } from '../use-icon-set-texts';
import { IconSetLibrary, type IconSetLibraryProps } from './IconSetLibrary';

export interface IconSetSidebarProps extends Omit<IconSetLibraryProps, 'headerAction'> {
  readonly windowsTitlebar: boolean;
  readonly onCollapsedChange?: (isCollapsed: boolean) => void;
  /** Called with the element into which the preview renders its export panel. */
  readonly onExportSlot: (slot: HTMLElement | null) => void;
}

/** The library above the export panel. When collapsed, only a strip with a button remains. */
export function IconSetSidebar({ windowsTitlebar, onCollapsedChange, onExportSlot, ...library }: IconSetSidebarProps) {
  const t = useIconSetTexts();
  const [isCollapsed, setIsCollapsed] = useState(false);
  const change = (next: boolean) => {
    setIsCollapsed(next);
    onCollapsedChange?.(next);
  };
  return (
    <div
      className={cn(
        'flex h-full min-h-0 shrink-0 flex-col border-line border-l bg-panel text-ui',
        isCollapsed ? 'w-11' : 'w-sidebar',
      )}
    >
      {windowsTitlebar && <div className="h-header shrink-0 [-webkit-app-region:drag]" />}
      {isCollapsed && (
        <div className="flex h-header shrink-0 items-center justify-center">
          <IconButton
            autoFocus
            label={t.showLibrary}
            tooltipSide="left"
            icon={<PanelRightOpen />}
            onClick={() => change(false)}
          />
        </div>
      )}
      {/* Only hidden when collapsed, so that the export settings are kept. */}
      <div className={cn('flex min-h-0 flex-1 flex-col', isCollapsed && 'hidden')}>
        <IconSetLibrary
          {...library}
          headerAction={<IconButton label={t.hideLibrary} icon={<PanelRightClose />} onClick={() => change(true)} />}
        />
        <div ref={onExportSlot} className="max-h-2/3 shrink-0 overflow-y-auto border-line empty:hidden border-t" />
      </div>
    </div>
  );
}
